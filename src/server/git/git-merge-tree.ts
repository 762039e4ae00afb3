/**
 * Merges a commit with the remote one as trees, without touching worktree or index. A new file stays
 * in its folder when the other side renamed that folder; Git would make a conflict of it.
 */
export function mergeTreeArguments(remoteCommit: string, commit: string): readonly string[] {
  const settings = ['-c', 'merge.directoryRenames=false'];
  return [...settings, 'merge-tree', '--write-tree', '--name-only', remoteCommit, commit];
}
