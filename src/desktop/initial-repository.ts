import { findRepoRoot } from '../server/repository/paths.js';
import { openDesktopRequest } from './deep-links.js';
import { showHomePage } from './home-page.js';
import { type HomeErrorState, localizeDesktopHomeError } from './main-localization.js';
import { parseDesktopArgs } from './open-request.js';
import { showProgressPage } from './progress-page.js';
import { state } from './state.js';
import { desktopText } from './text.js';
import { confirmDesktopHandoff, logDesktopHandoff } from './web-handoff.js';
import { openRepository } from './workspace.js';
import path from 'node:path';

/** Opens what the app was started for, else the repository of the last time, else the home page. */
export async function openInitialRepository(): Promise<void> {
  const request = state.pendingDesktopOpenRequest ?? parseDesktopArgs(state.shell.argv.slice(1));
  state.pendingDesktopOpenRequest = null;
  if ('repository' in request || request.repoRoot) return openDesktopRequest(request);
  await logDesktopHandoff('received', request);
  const { repoRoot } = state.desktopRepositoryState;
  if (!repoRoot) {
    await showHomePage();
    void confirmDesktopHandoff(request);
    return;
  }
  let errorState: HomeErrorState;
  try {
    await showProgressPage({
      title: desktopText('progress.openingRepository'),
      message: desktopText('progress.restoringWorkspace', { repo: path.basename(repoRoot) }),
    });
    await openRepository(await findRepoRoot(repoRoot), request.file);
    void confirmDesktopHandoff(request);
    return;
  } catch (error) {
    errorState = { kind: 'startup-repository', path: repoRoot, error };
  }
  await showHomePage({ errorState });
  const { shell, desktopRepositoryState } = state;
  const { preferences } = desktopRepositoryState;
  const detail = localizeDesktopHomeError(errorState, preferences, { app: shell });
  await logDesktopHandoff('failed', request, detail);
}
