// Nobody sees blanks at line ends, nor how their lines end. So where both sides changed the same lines
// and these differ in nothing else, the published ones hold. Git's own options for this would also drop
// the blanks that only one side changed.
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { GitCommandRunner } from './git-command.js';
import { runOnIndex } from './git-index.js';

export interface MergingRepository {
  readonly repoRoot: string;
  readonly run: GitCommandRunner;
}

/** Documents come in many encodings: this one takes and gives each byte as it is. */
const BYTES = { encoding: 'latin1' } as const;

/** What people see of a text's lines. */
export function visibleText(text: string): string {
  const lines = text.split('\n').map((line) => line.trimEnd());
  return lines.filter(Boolean).join('\n');
}

/** Merges three versions of a file; answers the new one, or nothing when the sides differ in words. */
async function mergeVersions(
  { repoRoot, run }: MergingRepository,
  folder: string,
  versions: Readonly<Record<'published' | 'before' | 'mine', string>>,
): Promise<string> {
  const files: string[] = [];
  for (const [name, id] of Object.entries(versions)) {
    const file = path.join(folder, name);
    const text = id && (await run(repoRoot, ['cat-file', 'blob', id], BYTES)).stdout;
    await writeFile(file, text, BYTES);
    files.push(file);
  }
  const mergeFor = async (side: '--ours' | '--theirs') =>
    (await run(repoRoot, ['merge-file', '-p', '--quiet', side, ...files], BYTES)).stdout;
  const merged = await mergeFor('--ours');
  if (visibleText(merged) !== visibleText(await mergeFor('--theirs'))) return '';
  const file = path.join(folder, 'merged');
  await writeFile(file, merged, BYTES);
  return (await run(repoRoot, ['hash-object', '-w', '--no-filters', file])).stdout.trim();
}

/**
 * Merges the files of a conflict in which nobody would see a difference. `listing` is all that "merge-tree -z"
 * said. Answers the tree with the merged files, or else the first file that is left to people.
 */
export async function mergeBlanks(
  repository: MergingRepository,
  listing: string,
  files: readonly string[],
): Promise<{ readonly tree: string } | { readonly conflictingFile: string }> {
  const { repoRoot, run } = repository;
  const [tree = '', ...lines] = listing.split('\0');
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-blanks-'));
  try {
    const merged: string[] = [];
    for (const file of files) {
      const version = (stage: 1 | 2 | 3) => {
        const line = lines.find((entry) => entry.endsWith(` ${stage}\t${file}`)) ?? '';
        const [mode = '', id = ''] = line.split(' ');
        return { mode, id };
      };
      const [before, published, mine] = [version(1), version(2), version(3)];
      const isFile = published.mode.startsWith('100') && published.mode === mine.mode;
      // Without marks Git was told not to merge the lines of this file, or it has none.
      const { stdout } = isFile
        ? await run(repoRoot, ['cat-file', 'blob', `${tree}:${file}`])
        : { stdout: '' };
      const versions = { published: published.id, before: before.id, mine: mine.id };
      const id = /^<{7} /m.test(stdout) && (await mergeVersions(repository, folder, versions));
      if (!id) return { conflictingFile: file };
      merged.push(`${mine.mode} ${id}\t${file}`);
    }
    const index = { repoRoot, run, indexPath: path.join(folder, 'index') };
    await runOnIndex(index, ['read-tree', tree]);
    await runOnIndex(index, ['update-index', '-z', '--index-info'], merged);
    return { tree: (await runOnIndex(index, ['write-tree'])).trim() };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
