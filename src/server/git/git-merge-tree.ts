import { textProperty } from '../external-command.js';
import { filesThatDiffer, firstConflictingFile, isMergeConflict } from './conflict.js';
import { mergeHarmlessConflicts, type MergingRepository } from './harmless-conflicts.js';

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
  repository: MergingRepository,
  remoteCommit: string,
  commit: string,
): Promise<string> {
  const { repoRoot, run } = repository;
  const merge = async (...options: readonly string[]) => {
    const command = ['merge-tree', '--write-tree', ...options, remoteCommit, commit];
    return (await run(repoRoot, [...SETTINGS, ...command])).stdout;
  };
  try {
    // Remarks about the merge may follow the tree.
    return (await merge('--name-only')).split('\n', 1).join('');
  } catch (error) {
    if (!isMergeConflict(error)) throw error;
    const files = filesThatDiffer(error);
    let conflictingFile = firstConflictingFile(error);
    if (files) {
      const listing = await merge('-z').catch((conflict: unknown) =>
        textProperty(conflict, 'stdout'),
      );
      const merged = await mergeHarmlessConflicts(repository, listing, files);
      if ('tree' in merged) return merged.tree;
      ({ conflictingFile } = merged);
    }
    const [tree] = textProperty(error, 'stdout').split('\n', 1);
    const blob = ['cat-file', 'blob', `${tree}:${conflictingFile}`];
    // A file that cannot be read is told of by its name.
    const conflictingText = await run(repoRoot, blob).then(
      ({ stdout }) => stdout,
      () => '',
    );
    throw Object.assign(error, { conflictingFile, conflictingText });
  }
}
