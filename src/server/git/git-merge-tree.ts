import { isExternalCommandExit, textProperty } from '../external-command.js';

const SETTINGS = [
  // A new file stays in its folder when the other side renamed that folder: no conflict for people.
  'merge.directoryRenames=false',
  'merge.conflictStyle=merge',
  'core.quotePath=false',
].flatMap((setting) => ['-c', setting]);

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
  const merged = await git([...SETTINGS, ...command]).catch(async (error: unknown) => {
    if (!isMergeConflict(error)) throw error;
    if (isOnlyAboutDeletions(error)) return textProperty(error, 'stdout');
    const [tree] = textProperty(error, 'stdout').split('\n', 1);
    const blob = ['cat-file', 'blob', `${tree}:${conflictingFile(error)}`];
    // A file that cannot be read is told of by its name.
    const conflictingText = await git(blob).catch(() => '');
    throw Object.assign(error, { conflictingText });
  });
  // Remarks about the merge may follow the tree.
  return merged.split('\n', 1).join('');
}

/** Git exits with 1 for a commit it cannot read, too; only a conflict leaves a merged tree. */
export function isMergeConflict(error: unknown): error is object {
  return isExternalCommandExit(error, 1) && textProperty(error, 'stdout') !== '';
}

function isOnlyAboutDeletions(conflict: unknown): boolean {
  const remarks = textProperty(conflict, 'stdout').match(/^CONFLICT .*/gm) ?? [];
  return remarks.length > 0 && remarks.every((remark) => /^\S+ \(\w+\/delete\)/.test(remark));
}

/** What does not fit together. */
export interface Conflict {
  readonly kind:
    | 'lines'
    | 'wholeFile'
    | 'sameName'
    | 'otherName'
    | 'fileAndFolder'
    | 'unreadableName'
    | 'ignoredName';
  readonly files: string;
  /** The first lines that differ, as they are here and at the remote. */
  readonly mine?: string;
  readonly published?: string;
}

/** Where two people differ in a name, other words end nothing. */
const CONFLICTS_OF_NAMES = [
  [/^CONFLICT \(rename\/rename\): (.+) renamed to .+ in .+ and to /gm, 'otherName'],
  [/^CONFLICT \(add\/add\): Merge conflict in (.+)/gm, 'sameName'],
  [
    /^CONFLICT \(file\/directory\): directory in the way of (.+) from .+; moving/gm,
    'fileAndFolder',
  ],
] as const;

/** The first file whose content differs; those that one side deleted are listed, too. */
function conflictingFile(error: object): string {
  const output = textProperty(error, 'stdout');
  const [, file] = /^CONFLICT \(content\): Merge conflict in (.+)/m.exec(output) ?? [];
  return file ?? output.split('\n', 2)[1] ?? '';
}

export function conflictOf(error: object): Conflict {
  const output = textProperty(error, 'stdout');
  for (const [remark, kind] of CONFLICTS_OF_NAMES) {
    const files = Array.from(output.matchAll(remark), ([, file]) => file);
    if (files.length > 0) return { kind, files: files.join(', ') };
  }
  const files = conflictingFile(error);
  const text = textProperty(error, 'conflictingText');
  const [, place] = /^<{7} .*\r?\n([^]*?)^>{7} /m.exec(text) ?? [];
  if (place === undefined) return { kind: 'wholeFile', files };
  const lines = place.split(/\r?\n/).slice(0, -1);
  const borders = lines.flatMap((line, index) => (line === '=======' ? [index] : []));
  // Headings may be underlined so, too, mostly as many here as there.
  const border = borders[(borders.length - 1) / 2] ?? borders[0] ?? 0;
  const published = lines.slice(0, border).join('\n');
  return { kind: 'lines', files, mine: lines.slice(border + 1).join('\n'), published };
}
