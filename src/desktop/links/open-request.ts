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
import { endInWindow, endWithoutDocument } from './request-ends.js';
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

async function openRequest(request: LocalOpenRequest | RepositoryOpenRequest): Promise<void> {
  await logDesktopHandoff('received', request);
  const choice = await chooseFolder(request);
  if (choice.status !== 'selected') return endWithoutDocument(request, choice);

  const { repoRoot } = choice;
  const isOpen = await (repoRoot ? openKnownRepository(repoRoot, request.file) : showApp());
  await endInWindow(request, isOpen, {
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

const opening = new Set<string>();

/** Opens what a command line or a link names. Whatever fails, the app goes on. */
export async function openDesktopRequest(request: DesktopOpenRequest): Promise<void> {
  const asked = JSON.stringify(request);
  // Who clicks a link twice wants it once.
  if (state.isQuitting || opening.has(asked)) return;
  opening.add(asked);
  try {
    if (!('share' in request)) await openRequest(request);
    else await (await loadSharedLinks()).openSharedDesktopRequest(request);
  } catch (error) {
    console.error('Could not open what was asked for', error);
    await explainOnHomePage(request, error);
    await endWithoutDocument(request, {
      status: 'error',
      failureReason: 'unknown',
      detail: errorText(error),
    });
  } finally {
    opening.delete(asked);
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

/** Takes what the system hands over while the app runs, or before it can open anything. */
function receiveDesktopRequest(args: readonly string[], folder?: string): void {
  const { isDesktopReady, quitDecision } = state;
  if (quitDecision) {
    // It may wait for an answer, behind other windows.
    focusMainWindow();
    void quitDecision.then(() => receiveDesktopRequest(args, folder));
    return;
  }
  const request = parseDesktopArgs(args, { folder });
  if (state.isQuitting) {
    state.nextStart = argumentsFor(request, args);
    return;
  }
  // Also for who is asked something first: the questions lie over the window.
  focusMainWindow();
  switch (desktopSecondInstanceAction({ isDesktopReady, request })) {
    case 'focus':
      break;
    case 'queue':
      state.pendingDesktopOpenRequest = request;
      break;
    case 'open':
      void openDesktopRequest(request);
      break;
  }
}

export function handleSecondInstance(argv: readonly string[], folder: string): void {
  const [program, ...args] = argv;
  // A package that is started from elsewhere wants to take the app's place, and needs it gone.
  if (state.isQuitting && program !== state.shell.argv[0]) return;
  // An update that waited for the last run's end has that run's arguments, and finds the app started again.
  if (windowsUpdateWaitProcessId(args) !== null) return;
  receiveDesktopRequest(args, folder);
}

export function handleOpenUrl(url: string): void {
  receiveDesktopRequest([url]);
}

/** Opens what came while the app was still starting. */
export async function openPendingRequest(): Promise<void> {
  const request = state.pendingDesktopOpenRequest;
  state.pendingDesktopOpenRequest = null;
  if (request) await openDesktopRequest(request);
}
