// Nobody sees blanks at line ends, nor how their lines end. So where both sides changed the same lines
// and these differ in nothing else, the published ones hold. Git's own options for this would also drop
// the blanks that only one side changed.
// Nor do people see a conflict where both added rows to a list or a table of a document, or each changed
// other ones, right beside each other.
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isMarkdownPath } from '../../../public/file-address.js';
import { joinTexts } from '../../../public/joined-texts.js';
import { externalCommandExitCode, textProperty } from '../external-command.js';
import type { GitCommandRunner } from './git-command.js';
import { runOnIndex } from './git-index.js';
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

/** No document has lines of so many signs. */
const MARK_SIZE = 200;

const MARKED_PLACE = new RegExp(
  ['<', '\\|', '=', '>'].map((sign) => `^${sign}{${MARK_SIZE}}[^\\n]*\\n`).join('([^]*?)'),
  'gm',
);

/** How a row begins in a list, or in a table below its head. */
const ROW_START = /^\s*(?:[-*+] |\d+[.)] |\|(?=.*[^\s|:-]))/;

/** Also a field of the document, or a row of a chart. Other lines may be halves of one sentence. */
const CHANGED_ROW = /^\s*(?:[-*+] |\d+[.)] |\||[^ :]+: )|,\S/;

/** Whether all lines are rows of one list or table: these begin alike, but for their numbers. */
function areOneList(lines: readonly string[]): boolean {
  const rows = lines.filter((line) => line.trim());
  const starts = rows.map((row) => ROW_START.exec(row)?.[0].replace(/\d+/, ''));
  return starts.every((start) => start && start === starts[0]);
}

/** Joins a place where both only added rows, or each changed other ones. Any other is left to people. */
function joinedRows(place: string, published: string, before: string, mine: string): string {
  const [theirs = [], old = [], own = []] = [published, before, mine].map(
    (side) => side.match(/[^\n]*\n/g) ?? [],
  );
  if (published.startsWith(before) && mine.startsWith(before)) {
    // Who took over what others had added, as they were told to, may have more, or others have by now.
    if (published.startsWith(mine)) return published;
    if (mine.startsWith(published)) return mine;
    const known = new Set(theirs);
    const rows = [...theirs, ...own.filter((line) => !known.has(line))];
    return areOneList(rows.slice(old.length)) ? rows.join('') : place;
  }
  const areChanged =
    [theirs, own].every(({ length }) => length === old.length) &&
    old.every((line) => CHANGED_ROW.test(line));
  // New rows of a table may be from before its columns were moved.
  const isList = !before.startsWith('|') && areOneList([...theirs, ...old, ...own]);
  const { text, isWhole } = joinTexts(before, published, mine);
  if (!isWhole || !(areChanged || isList)) return place;
  return place.includes('\r\n') ? text.replaceAll('\n', '\r\n') : text;
}

/**
 * Whether there are more lines than both sides left: one that somebody moved may be back after others
 * deleted it, or stand there twice.
 */
function hasTooManyLines(merged: string, versions: readonly string[]): boolean {
  const [now = [], theirs = [], old = [], own = []] = [merged, ...versions].map(
    (text): readonly string[] => text.match(/\S.*/g) ?? [],
  );
  const left = new Set([...theirs, ...own]);
  return now.length > theirs.length + own.length - old.filter((line) => left.has(line)).length;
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
    merged = marked.replace(MARKED_PLACE, joinedRows);
    if (merged.includes('<'.repeat(MARK_SIZE)) || hasTooManyLines(merged, texts)) return '';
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
      const id =
        /^<{7} /m.test(stdout) &&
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
