import { isExternalCommandExit, textProperty } from '../external-command.js';

/**
 * Merges a commit with the remote one as trees, without touching worktree or index. A new file stays
 * in its folder when the other side renamed that folder; Git would make a conflict of it.
 */
export function mergeTreeArguments(remoteCommit: string, commit: string): readonly string[] {
  const settings = ['-c', 'merge.directoryRenames=false', '-c', 'core.quotePath=false'];
  return [...settings, 'merge-tree', '--write-tree', '--name-only', remoteCommit, commit];
}

/** Git exits with 1 for a commit it cannot read, too; only a conflict leaves a merged tree. */
export function isMergeConflict(error: unknown): boolean {
  return isExternalCommandExit(error, 1) && textProperty(error, 'stdout') !== '';
}

/** The files in which two versions do not fit together, for people to read. */
export function conflictingFiles(conflict: unknown): string {
  const [listing = ''] = textProperty(conflict, 'stdout').split('\n\n', 1);
  return listing.split('\n').slice(1).join(', ');
}
