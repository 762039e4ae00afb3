import type { MovedFile } from '../../../types/git.js';
import type { GitRunner } from '../git-command.js';
import type { IncomingEntry } from './incoming-files.js';

/** The files that only get another path between two commits, among those that change here. */
export async function findMovedFiles(
  { repoRoot, from, to }: { readonly repoRoot: string; readonly from: string; readonly to: string },
  entries: readonly IncomingEntry[],
  gitRunner: GitRunner,
): Promise<readonly MovedFile[]> {
  const pathsOf = (isWanted: (entry: IncomingEntry) => boolean) =>
    new Set(entries.filter(isWanted).map((entry) => entry.path));
  const gone = pathsOf(({ before, after }) => before === 'file' && after === 'none');
  const arrived = pathsOf(({ before, after }) => before === 'none' && after === 'file');
  if (gone.size === 0 || arrived.size === 0) return [];

  const options = ['-r', '--name-status', '--find-renames', '--diff-filter=R', '-z'];
  const { stdout } = await gitRunner(repoRoot, ['diff-tree', ...options, from, to]);
  const fields = stdout.split('\0');
  return fields.flatMap((source, index) => {
    const target = fields[index + 1] ?? '';
    // Each pair follows its status.
    const isMoved = index % 3 === 1 && gone.has(source) && arrived.has(target);
    return isMoved ? [{ from: source, to: target }] : [];
  });
}
