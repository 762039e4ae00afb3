import path from 'node:path';
import { remainingWorktree } from '../../server/repository/git-worktrees.js';
import { findRepoRoot } from '../../server/repository/paths.js';
import { type HomeErrorState, localizeDesktopHomeError } from '../pages/home-error.js';
import { showHomePage } from '../pages/home-page.js';
import { openRepository } from '../repository/workspace.js';
import { state } from '../state.js';
import { desktopText } from '../texts/current-text.js';
import { parseDesktopArgs } from './deep-links.js';
import { openDesktopRequest } from './open-request.js';
import { confirmDesktopHandoff, logDesktopHandoff } from './web-handoff.js';

/** Opens what the app was started for, else the repository of the last time, else the home page. */
export async function openInitialRepository(): Promise<void> {
  const request = state.pendingDesktopOpenRequest ?? parseDesktopArgs(state.shell.argv.slice(1));
  state.pendingDesktopOpenRequest = null;
  if ('repository' in request || request.repoRoot) return openDesktopRequest(request);
  await logDesktopHandoff('received', request);
  const { repoRoot: lastRoot = '', repositoryRoot = lastRoot } = state.desktopRepositoryState;
  const repoRoot = lastRoot && (await remainingWorktree(lastRoot, repositoryRoot));
  const errorState = repoRoot ? await restoreRepository(repoRoot, request.file) : null;
  if (!repoRoot || errorState) await showHomePage({ errorState });
  if (!errorState) {
    void confirmDesktopHandoff(request);
    return;
  }
  const { shell, desktopRepositoryState } = state;
  const { preferences } = desktopRepositoryState;
  const detail = localizeDesktopHomeError(errorState, preferences, { app: shell });
  await logDesktopHandoff('failed', request, detail);
}

/** Answers why the repository of the last time could not be opened, or null. */
async function restoreRepository(repoRoot: string, file: string): Promise<HomeErrorState | null> {
  const progress = {
    title: desktopText('progress.openingRepository'),
    message: desktopText('progress.restoringWorkspace', { repo: path.basename(repoRoot) }),
  };
  try {
    await openRepository(findRepoRoot(repoRoot), file, { progress });
    return null;
  } catch (error) {
    return { kind: 'startup-repository', path: repoRoot, error };
  }
}
