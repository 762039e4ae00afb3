// People see no conflict where both added rows to a list or a table of a document, or each changed other
// ones, right beside each other.
import { joinTexts } from '../../../public/joined-texts.js';

/** Of the marks that Git sets around a conflict: no document has lines of so many signs. */
export const MARK_SIZE = 200;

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

/** The merged text without its marks; null when a place is left to people. */
export function joinMarkedRows(marked: string, versions: readonly string[]): string | null {
  const merged = marked.replace(MARKED_PLACE, joinedRows);
  const isWhole = !merged.includes('<'.repeat(MARK_SIZE)) && !hasTooManyLines(merged, versions);
  return isWhole ? merged : null;
}
