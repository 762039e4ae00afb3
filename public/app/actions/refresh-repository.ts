import type { GitStatusPayload } from '../../../src/types/git.js';
import type { FileTreePayload } from '../../../src/types/repository-payloads.js';
import { hasGitChangesChanged } from '../../git-sync-ui.js';
import { hasTreeChanged } from '../../tree-refresh.js';
import { apiUrl, requestJson } from '../core/requests.js';
import { state } from '../core/state.js';
import { renderTree } from '../sidebar/tree.js';
import { applyRepositoryStatus, enforceCurrentRepoEditCapability } from '../core/edit-right.js';
import { loadWorktrees } from '../repository/worktrees.js';

const TREE_REFRESH_INTERVAL_MS = 5000;

/** Takes over the tree, and draws it again only when it changed or the caller knows that it did. */
export async function loadTree({
  force = false,
}: { readonly force?: boolean } = {}): Promise<void> {
  const answer = await requestJson<FileTreePayload>(apiUrl('/api/tree'));
  if (!answer.ok) throw new Error('Unable to load repository tree');
  const { tree } = answer.data;
  if (!Array.isArray(tree)) throw new Error('Repository tree response is invalid');
  if (!force && !hasTreeChanged(state.tree, tree)) return;
  state.tree = tree;
  renderTree();
}

async function fetchGitStatus(): Promise<GitStatusPayload | null> {
  try {
    const answer = await requestJson<GitStatusPayload>(apiUrl('/api/git-status'), {
      cache: 'no-store',
    });
    return answer.ok ? answer.data : null;
  } catch {
    return null;
  }
}

export async function loadGitStatus(): Promise<void> {
  const previousChanges = state.gitChanges;
  const status = state.canEdit ? await fetchGitStatus() : null;
  if (status) {
    applyRepositoryStatus(status);
    enforceCurrentRepoEditCapability();
  }
  state.gitChanges = status?.changes ?? [];
  if (hasGitChangesChanged(previousChanges, state.gitChanges)) renderTree();
}

async function refreshTreeAndGitStatus(): Promise<void> {
  await loadWorktrees();
  await loadTree();
  await loadGitStatus();
}

export function resetTreePolling(): void {
  if (state.treeTimer !== null) clearInterval(state.treeTimer);
  state.treeTimer = window.setInterval(() => {
    // A server that is away for a moment is asked again in the next round.
    refreshTreeAndGitStatus().catch(() => undefined);
  }, TREE_REFRESH_INTERVAL_MS);
}
