import { findRepoRoot } from '../server/repository/paths.js';
import { showHomePage } from './home-page.js';
import type { HomeErrorState } from './main-localization.js';
import { parseDesktopArgs } from './open-request.js';
import { showProgressPage } from './progress-page.js';
import { state } from './state.js';
import { desktopText } from './text.js';
import { openKnownRepository, openRepository } from './workspace.js';
import path from 'node:path';

/** Opens what the app was started for, else the repository of the last time, else the home page. */
export async function openInitialRepository(): Promise<void> {
  const request = state.pendingDesktopOpenRequest ?? parseDesktopArgs(state.shell.argv.slice(1));
  state.pendingDesktopOpenRequest = null;
  if ('repoRoot' in request && request.repoRoot) {
    await openKnownRepository(request.repoRoot, request.file);
    return;
  }
  const { repoRoot } = state.desktopRepositoryState;
  if (!repoRoot) return showHomePage();
  let errorState: HomeErrorState;
  try {
    await showProgressPage({
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.restoringWorkspace', { repo: path.basename(repoRoot) }),
    });
    await openRepository(await findRepoRoot(repoRoot), request.file);
    return;
  } catch (error) {
    errorState = { kind: 'startup-repository', path: repoRoot, error };
  }
  await showHomePage({ errorState });
}
