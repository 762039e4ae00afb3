import { isExternalCommandExit, textProperty } from '../external-command.js';

/** A new file stays in its folder when the other side renamed that folder: no conflict for people. */
const SETTINGS = ['-c', 'merge.directoryRenames=false', '-c', 'core.quotePath=false'];

/**
 * Merges a commit with the remote one, without touching worktree or index; answers the merged tree.
 * A file that only one side deleted stays with the changes of the other: no words go with it, and
 * whoever deleted it could not bring it back to end a conflict.
 */
export async function mergeTrees(
  git: (args: readonly string[]) => Promise<string>,
  remoteCommit: string,
  commit: string,
): Promise<string> {
  const command = ['merge-tree', '--write-tree', '--name-only', remoteCommit, commit];
  const merged = await git([...SETTINGS, ...command]).catch((error: unknown) => {
    if (isMergeConflict(error) && isOnlyAboutDeletions(error)) return textProperty(error, 'stdout');
    throw error;
  });
  // Remarks about the merge may follow the tree.
  return merged.split('\n', 1).join('');
}

/** Git exits with 1 for a commit it cannot read, too; only a conflict leaves a merged tree. */
export function isMergeConflict(error: unknown): boolean {
  return isExternalCommandExit(error, 1) && textProperty(error, 'stdout') !== '';
}

function isOnlyAboutDeletions(conflict: unknown): boolean {
  const remarks = textProperty(conflict, 'stdout').match(/^CONFLICT .*/gm) ?? [];
  return remarks.length > 0 && remarks.every((remark) => /^\S+ \(\w+\/delete\)/.test(remark));
}

/** What does not fit together, for people to read, and the message that tells them the way out. */
export interface Conflict {
  readonly files: string;
  readonly help: 'help.conflict' | 'help.sameName' | 'help.otherName';
}

/** Where two people differ in a name, to undo changes of the text ends nothing. */
const CONFLICTS_OF_NAMES = [
  [/^CONFLICT \(rename\/rename\): (.+) renamed to .+ in .+ and to /gm, 'help.otherName'],
  [/^CONFLICT \(add\/add\): Merge conflict in (.+)/gm, 'help.sameName'],
] as const;

export function conflictOf(error: unknown): Conflict {
  const output = textProperty(error, 'stdout');
  for (const [remark, help] of CONFLICTS_OF_NAMES) {
    const files = Array.from(output.matchAll(remark), ([, file]) => file);
    if (files.length > 0) return { files: files.join(', '), help };
  }
  const [listing = ''] = output.split('\n\n', 1);
  return { files: listing.split('\n').slice(1).join(', '), help: 'help.conflict' };
}
