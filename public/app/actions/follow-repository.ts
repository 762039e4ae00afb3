import { firstDocumentPath } from '../../file-tree-visibility.js';
import { startRounds } from '../core/rounds.js';
import { state } from '../core/state.js';
import { saysNoDocuments } from '../document/empty-state.js';
import { followMissingDocument } from './files/follow-missing.js';
import { followCommits } from './follow-document.js';
import { openFirstDocument } from './open-first-document.js';
import { followCheckout } from './publishing/remote-check.js';
import { loadGitStatus, loadTree, loadWorktrees } from './refresh-repository.js';

const TREE_REFRESH_INTERVAL_MS = 5000;

async function refreshTreeAndGitStatus(): Promise<void> {
  await loadWorktrees();
  await loadTree();
  // A merge that brought the first documents has loaded the tree before.
  const isOutOfDate = saysNoDocuments() && firstDocumentPath(state.tree) !== '';
  if (isOutOfDate && !state.currentFile) await openFirstDocument();
  await loadGitStatus();
  await followCommits();
  await followMissingDocument();
  // The tree does not stand still while the remote is asked.
  followCheckout().catch(() => undefined);
}

export function resetTreePolling(): void {
  if (state.treeTimer !== null) clearInterval(state.treeTimer);
  state.treeTimer = startRounds(refreshTreeAndGitStatus, TREE_REFRESH_INTERVAL_MS);
}
