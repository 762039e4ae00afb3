import { isCorvaneLink } from '../../product-identity.js';
import { showHomePage } from '../pages/home-page.js';
import { beginRepositoryTransition } from '../repository/leave-workbench.js';
import { openKnownRepository, showWorkbenchAgain } from '../repository/workspace.js';
import { state } from '../state.js';
import { errorText } from '../texts/error-text.js';
import { windowsUpdateWaitProcessId } from '../updates/windows/update-arguments.js';
import { ensureMainWindow, focusMainWindow } from '../window/window.js';
import {
  type DesktopOpenRequest,
  desktopSecondInstanceAction,
  type LocalOpenRequest,
  parseDesktopArgs,
  type RepositoryOpenRequest,
} from './deep-links.js';
import {
  admitLinkedFolder,
  type LinkedRepositoryChoice,
  locateLinkedRepository,
} from './linked-repository.js';
import { endInWindow, endWithoutDocument, recordEnd, type RequestEnd } from './request-ends.js';
import { logDesktopHandoff } from './web-handoff.js';

/** Most of what synchronizes stands behind it: the window comes up while that loads. */
export const loadSharedLinks = () => import('./shared-link.js');

/** The app itself was asked for: it comes with what it has open. */
async function showApp(): Promise<true> {
  ensureMainWindow();
  if (!state.isRepositoryTransitioning) {
    await (state.activeServer ? showWorkbenchAgain() : showHomePage());
  }
  return true;
}

async function chooseFolder(
  request: LocalOpenRequest | RepositoryOpenRequest,
): Promise<LinkedRepositoryChoice> {
  if ('repository' in request) return locateLinkedRepository(request);
  const { repoRoot, isFromLink } = request;
  return repoRoot && isFromLink ? admitLinkedFolder(repoRoot) : { status: 'selected', repoRoot };
}

async function openRequest(request: LocalOpenRequest | RepositoryOpenRequest): Promise<RequestEnd> {
  await logDesktopHandoff('received', request);
  const choice = await chooseFolder(request);
  if (choice.status !== 'selected') return endWithoutDocument(request, choice);

  const { repoRoot } = choice;
  const isOpen = await (repoRoot ? openKnownRepository(repoRoot, request.file) : showApp());
  return endInWindow(request, isOpen, {
    status: 'error',
    failureReason: 'repository_open_failed',
    detail: 'repository or document did not open',
  });
}

/** An open repository stays open behind it. */
async function explainOnHomePage(request: DesktopOpenRequest, error: unknown): Promise<void> {
  const path = 'repository' in request ? request.repository : request.repoRoot;
  const errorState = { kind: 'startup-repository', path, error } as const;
  if (!(await beginRepositoryTransition())) return;
  await showHomePage({ errorState, closeActiveRepository: false });
}

/** Whatever fails, the app goes on. */
async function openOrExplain(request: DesktopOpenRequest): Promise<RequestEnd> {
  try {
    if (!('share' in request)) return await openRequest(request);
    return await (await loadSharedLinks()).openSharedDesktopRequest(request);
  } catch (error) {
    console.error('Could not open what was asked for', error);
    await explainOnHomePage(request, error);
    return endWithoutDocument(request, {
      status: 'error',
      failureReason: 'unknown',
      detail: errorText(error),
    });
  }
}

interface Opening {
  readonly handoff: string | undefined;
  readonly end: Promise<RequestEnd>;
}

const openings = new Map<string, Opening>();

function targetOf({ handoff: _ofThisClick, ...target }: DesktopOpenRequest): string {
  return JSON.stringify(target);
}

/** Opens what a command line or a link names. Who clicks a link twice wants it once. */
export async function openDesktopRequest(request: DesktopOpenRequest): Promise<void> {
  if (state.isQuitting) return;
  const { handoff } = request;
  const target = targetOf(request);
  const first = openings.get(target);
  if (!first) {
    const end = openOrExplain(request).finally(() => openings.delete(target));
    openings.set(target, { handoff, end });
    await end;
  } else if (first.handoff !== handoff) {
    // Each click may have opened a web page of its own, which waits to hear of it.
    await logDesktopHandoff('received', request);
    await recordEnd(request, await first.end);
  }
}

/**
 * The arguments that ask the next start for the same, in whatever folder it runs. A link stays one: the
 * folder that it names is nobody's own word.
 */
function argumentsFor(request: DesktopOpenRequest, args: readonly string[]): readonly string[] {
  if ('repository' in request || request.isFromLink) return args.filter(isCorvaneLink);
  const { repoRoot, file } = request;
  return [...(repoRoot ? [`--repo=${repoRoot}`] : []), ...(file ? [`--file=${file}`] : [])];
}

/** Until a quit is decided nobody knows whether this run opens it or the next one. */
function onceQuitIsDecided(receive: () => void): void {
  const { quitDecision } = state;
  if (!quitDecision) return receive();
  // It may wait for an answer, behind other windows.
  focusMainWindow();
  void quitDecision.then(receive, receive);
}

/** Takes what the system hands over while the app runs, or before it can open anything. */
function receiveDesktopRequest(args: readonly string[], folder?: string): void {
  const request = parseDesktopArgs(args, { folder });
  if (state.isQuitting) {
    state.nextStart = argumentsFor(request, args);
    return;
  }
  // Also for who is asked something first: the questions lie over the window.
  focusMainWindow();
  // The app may still be starting for the same link.
  const isDesktopReady = state.isDesktopReady || openings.has(targetOf(request));
  switch (desktopSecondInstanceAction({ isDesktopReady, request })) {
    case 'focus':
      break;
    case 'queue':
      state.pendingDesktopOpenRequest = request;
      break;
    case 'open':
      // What waits for the end of the start is older.
      state.pendingDesktopOpenRequest = null;
      void openDesktopRequest(request);
      break;
  }
}

export function handleSecondInstance(argv: readonly string[], folder: string): void {
  const [program, ...args] = argv;
  // An update that waited for the last run's end has that run's arguments, and finds the app started again.
  if (windowsUpdateWaitProcessId(args) !== null) return;
  onceQuitIsDecided(() => {
    // A package that is started from elsewhere wants to take the app's place, and needs it gone.
    if (!state.isQuitting || program === state.shell.argv[0]) receiveDesktopRequest(args, folder);
  });
}

export function handleOpenUrl(url: string): void {
  onceQuitIsDecided(() => receiveDesktopRequest([url]));
}

/** Opens what came while the app was still starting. */
export async function openPendingRequest(): Promise<void> {
  const request = state.pendingDesktopOpenRequest;
  state.pendingDesktopOpenRequest = null;
  if (request) await openDesktopRequest(request);
}
