import { firstDocumentPath } from '../../file-tree-visibility.js';
import { state } from '../core/state.js';
import { followCommits } from './follow-document.js';
import { openFirstDocument } from './open-first-document.js';
import { followCheckout } from './publishing/remote-check.js';
import { loadGitStatus, loadTree, loadWorktrees } from './refresh-repository.js';

const TREE_REFRESH_INTERVAL_MS = 5000;

async function refreshTreeAndGitStatus(): Promise<void> {
  await loadWorktrees();
  const wasEmpty = firstDocumentPath(state.tree) === '';
  await loadTree();
  if (wasEmpty && !state.currentFile && state.tree.length > 0) await openFirstDocument();
  await loadGitStatus();
  await followCommits();
  await followCheckout();
}

export function resetTreePolling(): void {
  if (state.treeTimer !== null) clearInterval(state.treeTimer);
  state.treeTimer = window.setInterval(() => {
    // A server that is away for a moment is asked again in the next round.
    refreshTreeAndGitStatus().catch(() => undefined);
  }, TREE_REFRESH_INTERVAL_MS);
}
