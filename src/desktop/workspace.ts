import path from 'node:path';
import { findRepoRoot } from '../server/repository/paths.js';
import { saveDesktopRepository } from './config.js';
import { askForFolder } from './dialogs.js';
import { showHomePage } from './home-page.js';
import { showProgressPage } from './progress-page.js';
import {
  mutateRepositoryFavoriteForRenderer,
  rendererPreferences,
  repositoryFavoritesForRenderer,
  saveDesktopPreferenceValuesFromRenderer,
} from './renderer-storage.js';
import { closeActiveServer, startDesktopCorvaneServer } from './server.js';
import { state } from './state.js';
import { APP_NAME, desktopText } from './text.js';
import { hideRepositoryTransitionView, setRepositoryTransitioning } from './transition-view.js';
import { waitForWorkbenchReady } from './workbench-ready.js';
import { ensureMainWindow } from './window.js';

interface OpeningOptions {
  readonly worktreeSwitch?: boolean;
  /** False when the caller shows it. */
  readonly showProgress?: boolean;
}

/** The progress page for a repository that takes the place of the open one, if there is one. */
function showOpeningProgress(repoRoot: string): Promise<void> {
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

/** Shows a worktree in place of the open one. Rejects when its server does not start. */
export async function openRepository(
  repoRoot: string,
  initialFilePath = '',
  { worktreeSwitch = false, showProgress = true }: OpeningOptions = {},
): Promise<void> {
  const { shell, telemetryClient, activeServer: previous } = state;
  const window = ensureMainWindow();
  state.isRepositoryPanelOpen = false;
  if (showProgress) await showOpeningProgress(repoRoot);
  await closeActiveServer();

  const server = await startDesktopCorvaneServer({
    repoRoot,
    initialFilePath,
    desktopPreferences: rendererPreferences(),
    saveDesktopPreferences: saveDesktopPreferenceValuesFromRenderer,
    getRepositoryFavorites: repositoryFavoritesForRenderer,
    mutateRepositoryFavorite: mutateRepositoryFavoriteForRenderer,
  });
  state.activeServer = server;
  await window.page.load(server.url);
  await waitForWorkbenchReady(window.page);
  hideRepositoryTransitionView();
  await window.page.nextPaint();
  window.set({ title: `${APP_NAME} - ${server.repoName}` });

  state.desktopRepositoryState = await saveDesktopRepository({
    userDataDir: shell.path('userData'),
    repoRoot: server.repoRoot,
    repositoryRoot: server.repositoryRoot,
  });
  telemetryClient?.recordRepositoryOpened(server.commonDir, {
    switched: previous !== null && previous.repositoryRoot !== server.repositoryRoot,
    worktreeSwitch,
  });
  setRepositoryTransitioning(false);
}

/** Opens a folder that the user chooses. */
export async function chooseAndOpenRepository(): Promise<
  'busy' | 'canceled' | 'opened' | 'invalid'
> {
  if (state.isRepositoryTransitioning) return 'busy';
  const title = desktopText('menu.openRepository').replace(/(?:\.{3}|…)$/, '');
  const folder = await askForFolder(title);
  if (!folder) return 'canceled';
  if (state.isRepositoryTransitioning) return 'busy';
  try {
    await showProgressPage({
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.checkingRepository'),
    });
    await openRepository(await findRepoRoot(folder), '', { showProgress: false });
    return 'opened';
  } catch (error) {
    await showHomePage({
      errorState: { kind: 'repository-selection', path: folder, error },
      closeActiveRepository: false,
    });
    return 'invalid';
  }
}

/** Opens a repository of which the app has heard before; answers whether it is shown now. */
export async function openKnownRepository(
  repoRoot: string,
  initialFilePath = '',
  { showProgress = true }: Pick<OpeningOptions, 'showProgress'> = {},
): Promise<boolean> {
  if (showProgress && state.isRepositoryTransitioning) return false;
  try {
    if (showProgress) await showOpeningProgress(repoRoot);
    else if (!state.isRepositoryTransitioning) setRepositoryTransitioning(true);
    await openRepository(await findRepoRoot(repoRoot), initialFilePath, { showProgress: false });
    return true;
  } catch (error) {
    await showHomePage({
      errorState: { kind: 'startup-repository', path: repoRoot, error },
      closeActiveRepository: false,
    });
    return false;
  }
}
