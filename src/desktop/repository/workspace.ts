import path from 'node:path';
import {
  findRepoRoot,
  isMissingEntry,
  resolveOpenablePath,
} from '../../server/repository/paths.js';
import { closeDesktopRepository, saveDesktopRepository } from '../configuration/config.js';
import { writeConfigIfPossible } from '../configuration/kept-config.js';
import {
  mutateRepositoryFavoriteForRenderer,
  rendererPreferences,
  repositoryFavoritesForRenderer,
  saveDesktopPreferenceValuesFromRenderer,
} from '../configuration/renderer-storage.js';
import type { HomeErrorState } from '../pages/home-error.js';
import { showHomePage } from '../pages/home-page.js';
import { showProgressPage } from '../pages/progress-page.js';
import type { ProgressTexts } from '../pages/start-pages.js';
import {
  hideRepositoryTransitionView,
  setRepositoryTransitioning,
} from '../pages/transition-view.js';
import { type DesktopServerHandle, state } from '../state.js';
import { telemetryHooks } from '../telemetry/startup.js';
import { APP_NAME, desktopText } from '../texts/current-text.js';
import { MissingDocumentError } from '../texts/repository-errors.js';
import { askForFolder } from '../window/dialogs.js';
import { ensureMainWindow } from '../window/window.js';
import { beginRepositoryTransition, mayLeaveWorkbench } from './leave-workbench.js';
import { repositoryAfterClose } from './repository-navigation.js';
import { closeActiveServer, startDesktopCorvaneServer } from './server.js';
import { waitForWorkbenchReady } from './workbench-ready.js';

/** Loads the page of the open repository, whatever the window shows. */
async function loadWorkbench(whenReady?: () => Promise<void>): Promise<void> {
  const { activeServer } = state;
  if (!activeServer || state.isQuitting) return;
  const window = ensureMainWindow();
  await window.page.load(activeServer.url);
  await waitForWorkbenchReady(window.page);
  await whenReady?.();
  hideRepositoryTransitionView();
  await window.page.nextPaint();
  const isShown = state.activeServer === activeServer && !state.isRepositoryTransitioning;
  if (isShown && !window.destroyed())
    window.set({ title: `${APP_NAME} - ${activeServer.repoName}` });
}

/** Brings the workbench back where another page covers it; one that is shown starts anew. */
export async function showWorkbenchAgain(): Promise<void> {
  if (!(await mayLeaveWorkbench())) return;
  await loadWorkbench();
  state.rebuildMenu();
}

interface OpeningOptions {
  readonly progress: Required<ProgressTexts>;
  readonly worktreeSwitch?: boolean;
}

async function requireDocument(repoRoot: string, file: string): Promise<void> {
  await resolveOpenablePath(repoRoot, file).catch((error: unknown) => {
    throw isMissingEntry(error) ? new MissingDocumentError(file, { cause: error }) : error;
  });
}

/** Serves a worktree in place of the open one; null when the app quits meanwhile. */
async function serveInstead(
  root: string | Promise<string>,
  initialFilePath: string,
): Promise<DesktopServerHandle | null> {
  const repoRoot = await root;
  // Before the open repository ends: it stays where a link leads nowhere.
  if (initialFilePath) await requireDocument(repoRoot, initialFilePath);
  await closeActiveServer({ hasPageLeft: true });
  if (state.isQuitting) return null;
  state.activeServer = await startDesktopCorvaneServer({
    repoRoot,
    initialFilePath,
    desktopPreferences: rendererPreferences(),
    saveDesktopPreferences: saveDesktopPreferenceValuesFromRenderer,
    getRepositoryFavorites: repositoryFavoritesForRenderer,
    mutateRepositoryFavorite: mutateRepositoryFavoriteForRenderer,
    ...telemetryHooks(),
  });
  return state.activeServer;
}

/**
 * Shows a worktree, which may still be looked for, in place of the open one, and ends the transition
 * that its caller began. Rejects when the worktree cannot be served; the transition goes on then.
 */
export async function openRepository(
  root: string | Promise<string>,
  initialFilePath: string,
  { progress, worktreeSwitch = false }: OpeningOptions,
): Promise<void> {
  const previousRoot = state.activeServer?.repositoryRoot;
  state.isRepositoryPanelOpen = false;
  // Both take their time, and neither needs the other. But what comes next covers the progress page.
  const serving = serveInstead(root, initialFilePath);
  const progressShown = showProgressPage(progress, serving);
  const server = await serving.finally(() => progressShown);
  if (!server || state.isQuitting) return closeActiveServer();

  const { repoRoot, repositoryRoot } = server;
  const remembered = writeConfigIfPossible((now) =>
    saveDesktopRepository({ ...now, repoRoot, repositoryRoot }),
  );
  await loadWorkbench(async () => {
    await remembered;
    // Before the page can be used: the first thing that its user asks of the app is not refused.
    setRepositoryTransitioning(false);
  });
  if (state.isQuitting) return closeActiveServer();
  state.telemetryClient?.recordRepositoryOpened(server.commonDir, {
    switched: previousRoot !== undefined && previousRoot !== server.repositoryRoot,
    worktreeSwitch,
  });
}

/** Answers whether it worked; else the home page tells why not, and an open repository stays open. */
async function openOrExplain(
  folder: string,
  initialFilePath: string,
  progress: OpeningOptions['progress'],
  kind: HomeErrorState['kind'],
  root = findRepoRoot(folder),
): Promise<boolean> {
  try {
    await openRepository(root, initialFilePath, { progress });
    return !state.isQuitting;
  } catch (error) {
    await showHomePage({ errorState: { kind, path: folder, error }, closeActiveRepository: false });
    return false;
  }
}

/** Opens a folder that the user chooses. */
export async function chooseAndOpenRepository(): Promise<
  'busy' | 'canceled' | 'opened' | 'invalid'
> {
  if (state.isRepositoryTransitioning) return 'busy';
  const folder = await askForFolder(desktopText('menu.openRepository').replace(/(?:\.{3}|…)$/, ''));
  if (!folder) return 'canceled';
  if (!(await beginRepositoryTransition())) return 'busy';
  const progress = {
    title: desktopText('progress.openingRepository'),
    message: desktopText('progress.checkingRepository'),
  };
  const isOpened = await openOrExplain(folder, '', progress, 'repository-selection');
  return isOpened ? 'opened' : 'invalid';
}

function openingProgress(repoRoot: string): OpeningOptions['progress'] {
  const { activeServer } = state;
  const repo = path.basename(repoRoot);
  if (!activeServer) {
    return {
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.preparingWorkspace', { repo }),
    };
  }
  const from = path.basename(activeServer.repoRoot);
  return {
    title: desktopText('progress.switchingRepository'),
    message: desktopText('progress.switchingWorkspace', { from, to: repo }),
  };
}

/** Opens a repository of which the app has heard before; answers whether it is shown now. */
export async function openKnownRepository(
  repoRoot: string,
  initialFilePath = '',
): Promise<boolean> {
  // Git looks while the page writes its last words.
  const root = findRepoRoot(repoRoot);
  root.catch(() => undefined);
  if (!(await beginRepositoryTransition())) return false;
  const progress = openingProgress(repoRoot);
  return openOrExplain(repoRoot, initialFilePath, progress, 'startup-repository', root);
}

/** Closes the shown repository and forgets it; another open one takes its place. */
export async function closeCurrentRepository(): Promise<void> {
  if (!(await beginRepositoryTransition())) return;
  const { activeServer, desktopRepositoryState } = state;
  state.isRepositoryPanelOpen = false;
  if (!activeServer) return showHomePage();
  const { repoRoot, repositoryRoot } = activeServer;
  const nextRoot = repositoryAfterClose(desktopRepositoryState.openRepoRoots, repositoryRoot);
  const progress = openingProgress(nextRoot);
  if (!nextRoot) {
    await showProgressPage({
      title: desktopText('progress.closingRepository'),
      message: desktopText('progress.closingWorkspace', { repo: path.basename(repoRoot) }),
    });
  }
  await closeActiveServer({ hasPageLeft: true });
  await forgetRepository(repoRoot, repositoryRoot);
  if (nextRoot) await openOrExplain(nextRoot, '', progress, 'startup-repository');
  else await showHomePage();
}

/** Takes a repository off the list; answers whether it is off. */
export function forgetRepository(repoRoot: string, repositoryRoot: string): Promise<boolean> {
  return writeConfigIfPossible((now) =>
    closeDesktopRepository({ ...now, repoRoot, repositoryRoot }),
  );
}
