import type { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { SourceLineRange } from '../../../types/source-lines.js';
import { linesOf } from '../line-moves.js';
import { previewBlockAt } from '../previews/live-previews.js';
import { isItem, isQuote } from '../text-structure.js';
import { placeOn } from './held-lines.js';
import { markOf } from './list-items.js';

interface Block extends SourceLineRange {
  readonly isParagraph: boolean;
}

/** The block of a document, or of a quote in it, that a line belongs to. */
export function blockOn(
  state: EditorState,
  line: number,
  quote: SyntaxNode | undefined,
): Block | null {
  const { around } = placeOn(state, line);
  const outer = quote
    ? around.findIndex((node) => isQuote(node) && node.from === quote.from)
    : around.length - 1;
  const block = around[outer - 1];
  if (!block || block.name === 'Frontmatter') return null;
  const { start, end } = linesOf(state, block);
  const preview = previewBlockAt(state, line);
  if (preview && preview.type !== 'table') {
    return { start: preview.startLine, end: preview.endLine, isParagraph: false };
  }
  if (block.name !== 'Paragraph') return { start, end, isParagraph: false };
  // A picture or a component may stand right beside a text.
  let [first, last] = [line, line];
  while (first > start && !previewBlockAt(state, first - 1)) first -= 1;
  while (last < end && !previewBlockAt(state, last + 1)) last += 1;
  // All lines right below a table are its rows, also those that its preview leaves out.
  const table = preview ?? (first > start ? previewBlockAt(state, first - 1) : null);
  if (table?.type === 'table') return { start: table.startLine, end, isParagraph: false };
  return { start: first, end: last, isParagraph: true };
}

/** The block of a line beside held ones; null where they are a part of it. */
export function blockBeside(
  state: EditorState,
  held: SourceLineRange,
  line: number,
  quote: SyntaxNode | undefined,
): Block | null {
  const block = blockOn(state, line, quote);
  return block && (block.end < held.start || block.start > held.end) ? block : null;
}

/** The item of the outermost list, in a quote or the document, that a line belongs to. */
export function outerItemOn(
  state: EditorState,
  line: number | null,
  quote: SyntaxNode | undefined,
): SyntaxNode | null {
  if (line === null) return null;
  const { containers } = placeOn(state, line);
  const outer = containers.findIndex((node) => isQuote(node) && node.from === quote?.from);
  const item = containers[outer + 1];
  return item && isItem(item) ? item : null;
}

/** Whether two items are of one list when nothing stands between them. */
export function areOfKind(
  state: EditorState,
  one: SyntaxNode | null,
  other: SyntaxNode | null,
): boolean {
  const [mark, otherMark] = [one, other].map(
    (item) => item && state.sliceDoc(markOf(item).to - 1, markOf(item).to),
  );
  return mark !== null && mark === otherMark;
}
