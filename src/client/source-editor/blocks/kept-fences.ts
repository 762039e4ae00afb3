import type { EditorState, TransactionSpec } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import type { LiveSection } from '../previews/live-blocks.js';
import { blockEndingAt, sectionAt } from '../previews/live-previews.js';
import { isGap, whatStandsAt } from '../text-structure.js';

/** The lines that begin and end a block: its fences, or its tags. */
function fencesOf(state: EditorState, section: LiveSection): readonly TextRange[] {
  const { doc } = state;
  const { startLine, endLine } = section;
  const tagEnd = startLine + (section.type === 'mdx' ? section.openingEndIndex : 0);
  const opening = { from: doc.line(startLine).from, to: doc.line(tagEnd).to };
  const isClosed = tagEnd < endLine && blockEndingAt(state, endLine);
  return isClosed ? [opening, doc.line(endLine)] : [opening];
}

/** Whether a fence would go, or be joined with words, although its block stays. */
function isBroken({ doc }: EditorState, { from, to }: TextRange, fence: TextRange): boolean {
  const hasWordsAbove = doc.sliceString(doc.lineAt(from).from, from).trim() !== '';
  const hasWordsBelow = doc.sliceString(to, doc.lineAt(to).to).trim() !== '';
  if ((to === fence.from && hasWordsAbove) || (from === fence.to && hasWordsBelow)) return true;
  // By itself it may be changed like any text, and go with its line.
  const isLine = to - from === fence.to - fence.from + 1 && fence.from - 1 <= from;
  const isAlone = isLine || (fence.from <= from && to <= fence.to);
  return !isAlone && from < fence.to && to > fence.from;
}

/** The fences in a stretch, with their line breaks, that have to stay when the rest of it goes. */
function keptFences(state: EditorState, { from, to }: TextRange): readonly TextRange[] {
  const { doc } = state;
  const sections = new Set([from, to].map((place) => sectionAt(state, doc.lineAt(place).number)));
  return [...sections].flatMap((section) => {
    // A table that is being written is shown as text; its rows are no fences.
    if (!section || section.type === 'table') return [];
    // In an item a block has a margin, or stands behind the marker.
    const { wordsFrom } = whatStandsAt(state, doc.line(section.startLine).from);
    // What nobody has closed yet ends with the document, where a selection leaves the last empty line.
    const rest = doc.sliceString(to, doc.line(section.endLine).to);
    const isWhole = from <= wordsFrom && isGap(rest);
    return fencesOf(state, section)
      .filter((fence) => !isWhole && isBroken(state, { from, to }, fence))
      .map((fence) => ({ from: fence.from - 1, to: fence.to + 1 }));
  });
}

/** Deletes a stretch but for the fences in it that other lines need; null where there are none. */
export function deletionBetweenFences(
  state: EditorState,
  { from, to }: TextRange,
): TransactionSpec | null {
  const fences = keptFences(state, { from, to });
  if (fences.length === 0) return null;
  const starts = [from, ...fences.map((fence) => fence.to)];
  const ends = [...fences.map((fence) => fence.from), to];
  const changes = starts
    .map((start, index) => ({ from: start, to: ends[index] ?? to }))
    .filter((range) => range.from < range.to);
  return { changes, selection: { anchor: changes[0]?.from ?? from } };
}
