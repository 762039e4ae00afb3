// Nobody sees blanks at line ends, nor how their lines end. So where both sides changed the same lines
// and these differ in nothing else, the published ones hold. Git's own options for this would also drop
// the blanks that only one side changed.
// Which rows of a document are no conflict either, `joined-rows` knows.
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isMarkdownPath } from '../../../public/file-address.js';
import { externalCommandExitCode, textProperty } from '../external-command.js';
import { isFolderView } from '../repository/file-record.js';
import type { GitCommandRunner } from './git-command.js';
import { runOnIndex } from './git-index.js';
import { joinMarkedRows, MARK_SIZE } from './joined-rows.js';
import { withTemporaryFolder } from './temporary-folder.js';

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

/** An editor may have saved all lines with other ends. Where the published ones have two kinds, each counts. */
function withLineEndsOf(published: string, text: string): string {
  const ends = new Set(published.match(/\r?\n/g));
  const [end = ''] = ends;
  return ends.size === 1 ? text.replaceAll(/\r?\n/g, end) : text;
}

/** Merges three versions of a file; answers the new one, or nothing when the sides differ in words. */
async function mergeVersions(
  { repoRoot, run }: MergingRepository,
  folder: string,
  versions: Readonly<Record<'published' | 'before' | 'mine', string>>,
  isDocument: boolean,
): Promise<string> {
  const files: string[] = [];
  const texts: string[] = [];
  for (const [name, id] of Object.entries(versions)) {
    const file = path.join(folder, name);
    const version = id && (await run(repoRoot, ['cat-file', 'blob', id], BYTES)).stdout;
    const text = isDocument ? withLineEndsOf(texts[0] ?? version, version) : version;
    await writeFile(file, text, BYTES);
    files.push(file);
    texts.push(text);
  }
  const merge = async (...options: readonly string[]) =>
    (await run(repoRoot, ['merge-file', '-p', '--quiet', ...options, ...files], BYTES)).stdout;
  let merged = await merge('--ours');
  if (visibleText(merged) !== visibleText(await merge('--theirs'))) {
    if (!isDocument) return '';
    const marked = await merge('--diff3', `--marker-size=${MARK_SIZE}`).catch((error: unknown) => {
      // Git exits with the number of conflicts, as far as it counts.
      if ((externalCommandExitCode(error) ?? 255) > 127) throw error;
      return textProperty(error, 'stdout');
    });
    const joined = joinMarkedRows(marked, texts);
    if (joined === null) return '';
    merged = joined;
  }
  const file = path.join(folder, 'merged');
  await writeFile(file, merged, BYTES);
  return (await run(repoRoot, ['hash-object', '-w', '--no-filters', file])).stdout.trim();
}

/**
 * Merges the files of a conflict in which people would see none. `listing` is all that "merge-tree -z"
 * said. Answers the tree with the merged files, or else the first file that is left to people.
 */
export function mergeHarmlessConflicts(
  repository: MergingRepository,
  listing: string,
  files: readonly string[],
): Promise<{ readonly tree: string } | { readonly conflictingFile: string }> {
  const { repoRoot, run } = repository;
  const [tree = '', ...lines] = listing.split('\0');
  return withTemporaryFolder(async (folder) => {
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
      const id = isFolderView(file)
        ? published.id
        : /^<{7} /m.test(stdout) &&
          (await mergeVersions(repository, folder, versions, isMarkdownPath(file)));
      if (!id) return { conflictingFile: file };
      merged.push(`${mine.mode} ${id}\t${file}`);
    }
    const index = { repoRoot, run, indexPath: path.join(folder, 'index') };
    await runOnIndex(index, ['read-tree', tree]);
    await runOnIndex(index, ['update-index', '-z', '--index-info'], merged);
    return { tree: (await runOnIndex(index, ['write-tree'])).trim() };
  });
}
