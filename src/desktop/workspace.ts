import path from 'node:path';
import { findRepoRoot } from '../server/repository/paths.js';
import { closeDesktopRepository, saveDesktopRepository } from './config.js';
import { askForFolder } from './dialogs.js';
import { showHomePage } from './home-page.js';
import { keepConfig } from './kept-config.js';
import { beginRepositoryTransition, mayLeaveWorkbench } from './leave-workbench.js';
import { showProgressPage } from './progress-page.js';
import {
  mutateRepositoryFavoriteForRenderer,
  rendererPreferences,
  repositoryFavoritesForRenderer,
  saveDesktopPreferenceValuesFromRenderer,
} from './renderer-storage.js';
import { repositoryAfterClose } from './repository-navigation.js';
import { closeActiveServer, startDesktopCorvaneServer } from './server.js';
import { state } from './state.js';
import { APP_NAME, desktopText } from './text.js';
import { telemetryHooks } from './telemetry/startup.js';
import { hideRepositoryTransitionView, setRepositoryTransitioning } from './transition-view.js';
import { waitForWorkbenchReady } from './workbench-ready.js';
import { ensureMainWindow } from './window.js';

/** Loads the page of the open repository, whatever the window shows. */
async function loadWorkbench(): Promise<void> {
  const { activeServer } = state;
  if (!activeServer || state.isQuitting) return;
  const window = ensureMainWindow();
  await window.page.load(activeServer.url);
  await waitForWorkbenchReady(window.page);
  hideRepositoryTransitionView();
  await window.page.nextPaint();
  if (!window.destroyed()) window.set({ title: `${APP_NAME} - ${activeServer.repoName}` });
}

/** Brings the workbench back where another page covers it; one that is shown starts anew. */
export async function showWorkbenchAgain(): Promise<void> {
  if (await mayLeaveWorkbench()) await loadWorkbench();
}

/**
 * Shows a worktree in place of the open one, inside a transition that has begun, and ends it. Rejects
 * when the worktree cannot be served; the transition goes on then.
 */
export async function openRepository(
  repoRoot: string,
  initialFilePath = '',
  { worktreeSwitch = false }: { readonly worktreeSwitch?: boolean } = {},
): Promise<void> {
  const { telemetryClient } = state;
  const previousRoot = state.activeServer?.repositoryRoot;
  state.isRepositoryPanelOpen = false;
  await closeActiveServer();
  if (state.isQuitting) return;
  const server = await startDesktopCorvaneServer({
    repoRoot,
    initialFilePath,
    desktopPreferences: rendererPreferences(),
    saveDesktopPreferences: saveDesktopPreferenceValuesFromRenderer,
    getRepositoryFavorites: repositoryFavoritesForRenderer,
    mutateRepositoryFavorite: mutateRepositoryFavoriteForRenderer,
    ...telemetryHooks(),
  });
  state.activeServer = server;
  await loadWorkbench();
  if (state.isQuitting) return closeActiveServer();

  await keepConfig(
    saveDesktopRepository({
      userDataDir: state.shell.path('userData'),
      repoRoot: server.repoRoot,
      repositoryRoot: server.repositoryRoot,
    }),
  );
  telemetryClient?.recordRepositoryOpened(server.commonDir, {
    switched: previousRoot !== undefined && previousRoot !== server.repositoryRoot,
    worktreeSwitch,
  });
  setRepositoryTransitioning(false);
}

/** Opens a folder that the user chooses. */
export async function chooseAndOpenRepository(): Promise<
  'busy' | 'canceled' | 'opened' | 'invalid'
> {
  if (state.isRepositoryTransitioning) return 'busy';
  const folder = await askForFolder(desktopText('menu.openRepository').replace(/(?:\.{3}|…)$/, ''));
  if (!folder) return 'canceled';
  if (!(await beginRepositoryTransition())) return 'busy';
  try {
    await showProgressPage({
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.checkingRepository'),
    });
    await openRepository(await findRepoRoot(folder));
    return 'opened';
  } catch (error) {
    await showHomePage({
      errorState: { kind: 'repository-selection', path: folder, error },
      closeActiveRepository: false,
    });
    return 'invalid';
  }
}

function showSwitchingProgress(repoRoot: string): Promise<void> {
  const { activeServer } = state;
  const repo = path.basename(repoRoot);
  if (!activeServer) {
    return showProgressPage({
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.preparingWorkspace', { repo }),
    });
  }
  const from = path.basename(activeServer.repoRoot);
  return showProgressPage({
    title: desktopText('progress.switchingRepository'),
    message: desktopText('progress.switchingWorkspace', { from, to: repo }),
  });
}

/** Opens a repository of which the app has heard before; answers whether it is shown now. */
export async function openKnownRepository(
  repoRoot: string,
  initialFilePath = '',
  /** False inside a transition of the caller, who shows its progress. */
  { showProgress = true }: { readonly showProgress?: boolean } = {},
): Promise<boolean> {
  if (showProgress && !(await beginRepositoryTransition())) return false;
  try {
    if (showProgress) await showSwitchingProgress(repoRoot);
    await openRepository(await findRepoRoot(repoRoot), initialFilePath);
    return !state.isQuitting;
  } catch (error) {
    await showHomePage({
      errorState: { kind: 'startup-repository', path: repoRoot, error },
      closeActiveRepository: false,
    });
    return false;
  }
}

/** Closes the shown repository and forgets it; another open one takes its place. */
export async function closeCurrentRepository(): Promise<void> {
  if (!(await beginRepositoryTransition())) return;
  const { activeServer, desktopRepositoryState } = state;
  state.isRepositoryPanelOpen = false;
  if (!activeServer) return showHomePage();
  const { repoRoot, repositoryRoot } = activeServer;
  const nextRoot = repositoryAfterClose(desktopRepositoryState.openRepoRoots, repositoryRoot);
  const repo = path.basename(repoRoot);
  await (nextRoot
    ? showSwitchingProgress(nextRoot)
    : showProgressPage({
        title: desktopText('progress.closingRepository'),
        message: desktopText('progress.closingWorkspace', { repo }),
      }));
  await closeActiveServer();
  await forgetRepository(repoRoot, repositoryRoot);
  if (nextRoot) await openKnownRepository(nextRoot, '', { showProgress: false });
  else await showHomePage();
}

/** Takes a repository off the list; answers whether it is off. */
export function forgetRepository(repoRoot: string, repositoryRoot: string): Promise<boolean> {
  const userDataDir = state.shell.path('userData');
  return keepConfig(closeDesktopRepository({ userDataDir, repoRoot, repositoryRoot }));
}
