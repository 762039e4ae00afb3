import { realpath } from 'node:fs/promises';
import path from 'node:path';
import { listGitWorktrees, remainingWorktree } from '../../server/repository/git-worktrees.js';
import { findRepoRoot } from '../../server/repository/paths.js';
import { showHomePage } from '../pages/home-page.js';
import { type DesktopServerHandle, state } from '../state.js';
import { desktopText } from '../texts/current-text.js';
import { errorText } from '../texts/error-text.js';
import { ask } from '../window/dialogs.js';
import { beginRepositoryTransition } from './leave-workbench.js';
import { openRepository } from './workspace.js';

/** The root of a worktree that can be shown in place of another one of its repository. */
async function availableWorktreeRoot(
  requestedRoot: string,
  { repoRoot, repositoryRoot }: DesktopServerHandle,
): Promise<string> {
  const root = await realpath(await findRepoRoot(requestedRoot));
  const worktrees = await listGitWorktrees(await remainingWorktree(repoRoot, repositoryRoot));
  const worktree = worktrees.find((candidate) => candidate.root === root);
  if (!worktree || worktree.bare || worktree.prunable) {
    throw new Error(desktopText('worktree.unavailable'));
  }
  return root;
}

/** Shows another worktree of the open repository, as the page asks for it. */
export async function openWorktreeFromAction(requestedRoot: string): Promise<void> {
  const { activeServer, telemetryClient } = state;
  if (!activeServer || !requestedRoot || state.isRepositoryTransitioning) return;
  const record = (result: 'success' | 'error') =>
    telemetryClient?.recordFeature('navigation.worktree_switch', { result });
  let hasBegun = false;
  try {
    const root = await availableWorktreeRoot(requestedRoot, activeServer);
    if (root === activeServer.repoRoot || !(await beginRepositoryTransition())) return;
    hasBegun = true;
    const progress = {
      title: desktopText('progress.switchingRepository'),
      message: desktopText('progress.preparingWorkspace', { repo: path.basename(root) }),
    };
    await openRepository(root, '', { progress, worktreeSwitch: true });
    record('success');
  } catch (error) {
    record('error');
    await ask({
      type: 'error',
      message: desktopText('worktree.switchFailed'),
      detail: errorText(error),
      buttons: [desktopText('dialog.acknowledge')],
    });
    if (hasBegun) await showHomePage({ closeActiveRepository: false });
  }
}
