// A web page that sent the user here gives the link an id, and waits to hear what became of it.
import { appendFile, mkdir } from 'node:fs/promises';
import path from 'node:path';
import { HOSTED_SERVICE_URL } from '../../product-identity.js';
import { linkUrl } from '../../server/git/links/hosted-links.js';
import { state } from '../state.js';
import { type DesktopOpenRequest, normalizeCorvaneHandoffId } from './deep-links.js';

const LOG_FILE = 'deep-link.log';
const MAX_DETAIL_LENGTH = 500;
const PATIENCE_MS = 10_000;

type HandoffEvent = 'received' | 'cancelled' | 'failed' | 'opened' | 'confirmed' | 'confirm-failed';

/** What the service is told of a shared document, besides its confirmation. */
type ShareHandoffState = 'received' | 'cancelled' | 'failed';

/** Empty for an id that is none. */
export function corvaneHandoffConfirmUrl(handoff: string | undefined): string {
  const id = normalizeCorvaneHandoffId(handoff);
  return id && linkUrl(`${HOSTED_SERVICE_URL}/open/confirm`, { id });
}

async function post(url: string): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const headers = { 'Cache-Control': 'no-store' };
    return (await fetch(url, { method: 'POST', headers, signal })).ok;
  } catch {
    return false;
  }
}

/** Both answer whether the service has heard it, and never fail. */
export async function confirmCorvaneHandoff(handoff: string | undefined): Promise<boolean> {
  const url = corvaneHandoffConfirmUrl(handoff);
  return url !== '' && post(url);
}

export async function reportCorvaneShareHandoffState(
  handoff: string | undefined,
  shareState: ShareHandoffState,
): Promise<boolean> {
  const id = normalizeCorvaneHandoffId(handoff);
  if (!id) return false;
  return post(linkUrl(`${HOSTED_SERVICE_URL}/share/state`, { id, state: shareState }));
}

interface LogEntry {
  readonly userDataDir: string;
  readonly event: HandoffEvent;
  readonly request: DesktopOpenRequest;
  readonly detail?: string | undefined;
}

/** Writes a line for a request that came from the web; answers whether it did. */
export async function writeDesktopDeepLinkLog({
  userDataDir,
  event,
  request,
  detail,
}: LogEntry): Promise<boolean> {
  const handoff = normalizeCorvaneHandoffId(request.handoff);
  if (!userDataDir || !handoff) return false;
  const { repository, repoRoot, file, worktree, rev, share }: Record<string, unknown> = {
    ...request,
  };
  const known = Object.entries({ repository, repoRoot, file, worktree, rev, share });
  const entry = {
    at: new Date().toISOString(),
    event,
    handoff,
    ...Object.fromEntries(known.filter(([, value]) => value)),
    ...(detail && { detail: detail.slice(0, MAX_DETAIL_LENGTH) }),
  };
  await mkdir(userDataDir, { recursive: true });
  await appendFile(path.join(userDataDir, LOG_FILE), `${JSON.stringify(entry)}\n`);
  return true;
}

/** Notes what happened to a request, and tells the service where it waits for that. Never fails. */
export async function logDesktopHandoff(
  event: HandoffEvent,
  request: DesktopOpenRequest,
  detail?: string,
): Promise<boolean> {
  const userDataDir = state.shell.path('userData');
  const isWritten = await writeDesktopDeepLinkLog({ userDataDir, event, request, detail }).catch(
    () => false,
  );
  const isAwaited = event === 'received' || event === 'cancelled' || event === 'failed';
  if (isWritten && isAwaited && 'share' in request) {
    void reportCorvaneShareHandoffState(request.handoff, event);
  }
  return isWritten;
}

/** Tells the web page that its link has opened. Nobody waits for it: the network may be slow. */
export async function confirmDesktopHandoff(request: DesktopOpenRequest): Promise<void> {
  if (!request.handoff) return;
  await logDesktopHandoff('opened', request);
  const isConfirmed = await confirmCorvaneHandoff(request.handoff);
  await logDesktopHandoff(isConfirmed ? 'confirmed' : 'confirm-failed', request);
}
