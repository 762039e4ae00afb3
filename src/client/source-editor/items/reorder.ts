import type { EditorState, StateCommand } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { SourceLineRange } from '../../../types/source-lines.js';
import { type EditStep, inSteps } from '../edit-steps.js';
import { exchanged, linesOf, passing, type Side, textLineBeside } from '../line-moves.js';
import { previewBlockAt } from '../previews/live-previews.js';
import { isQuote } from '../text-structure.js';
import { areOfKind, blockBeside, blockOn, outerItemOn } from './block-lines.js';
import { heldItems, heldLines, placeOn } from './held-lines.js';
import { isLoose, neighbourOf } from './list-items.js';
import { outOfList, pastItem } from './reorder-items.js';

const contains = (outer: SourceLineRange, inner: SourceLineRange): boolean =>
  outer.start <= inner.start && inner.end <= outer.end;

const CLOSING_FENCE = /^[\s>]*(?:-{3}|`{3,}|~{3,})\s*$/;

/** Lines of which single ones, or fields of several, can change places. */
interface Data extends SourceLineRange {
  readonly hasFields: boolean;
}

/** What stands between the first and the last line of code, the frontmatter, a component or a table. */
function dataAround(state: EditorState, line: number): Data | null {
  const preview = previewBlockAt(state, line);
  if (preview?.type === 'table') {
    return { start: preview.startLine + 2, end: preview.endLine, hasFields: false };
  }
  if (preview?.type === 'mdx') {
    const start = preview.startLine + preview.openingEndIndex + 1;
    return { start, end: preview.endLine - 1, hasFields: false };
  }
  const { around } = placeOn(state, line);
  const block = around.find(({ name }) => name === 'FencedCode' || name === 'Frontmatter');
  if (!block) return null;
  const { start, end } = linesOf(state, block);
  const isClosed = CLOSING_FENCE.test(state.doc.line(end).text);
  const last = isClosed ? end - 1 : end;
  return { start: start + 1, end: last, hasFields: block.name === 'Frontmatter' };
}

/** A line of data, or a field with the lines of its value. */
function partOf({ doc }: EditorState, { start, end, hasFields }: Data, line: number) {
  const isValue = (number: number) => hasFields && /^[\s-]/.test(doc.line(number).text);
  let [first, last] = [line, line];
  while (first > start && isValue(first)) first -= 1;
  while (last < end && isValue(last + 1)) last += 1;
  return { start: first, end: last };
}

/** A block passes the one beside it. Lists that it has parted are one again. */
function pastBlock(
  state: EditorState,
  held: SourceLineRange,
  quote: SyntaxNode | undefined,
  side: Side,
): readonly EditStep[] | null {
  const line = textLineBeside(state, held, side);
  const passed = line === null ? null : blockBeside(state, held, line, quote);
  if (!passed) return null;
  const behind = textLineBeside(state, held, side === 'above' ? 'below' : 'above');
  const [one, other] = [line, behind].map((beside) => outerItemOn(state, beside, quote));
  const isOneList = one && other && areOfKind(state, one, other);
  const gap = !isOneList ? 'some' : isLoose(state, one) || isLoose(state, other) ? 1 : 0;
  return passing(held, passed, side === 'above' ? ['some', 'some', gap] : [gap, 'some', 'some']);
}

function reordered(state: EditorState, side: Side): readonly EditStep[] | null {
  const held = heldLines(state);
  if (!held) return null;
  const data = dataAround(state, held.start);
  if (data && contains(data, held)) {
    const [first, last] = [held.start, held.end].map((line) => partOf(state, data, line));
    const lines = { start: first?.start ?? held.start, end: last?.end ?? held.end };
    const beside = side === 'above' ? lines.start - 1 : lines.end + 1;
    const isInside = contains(data, { start: beside, end: beside });
    return isInside ? [exchanged(lines, partOf(state, data, beside))] : null;
  }

  const items = heldItems(state);
  const edge = side === 'above' ? items[0] : items.at(-1);
  if (edge) {
    const lines = linesOf(state, { from: items[0]?.from ?? 0, to: items.at(-1)?.to ?? 0 });
    const item = neighbourOf(edge, side === 'above' ? 'prevSibling' : 'nextSibling');
    return item ? pastItem(state, lines, items, item) : outOfList(state, lines, items, side);
  }

  const quotes = placeOn(state, held.start).containers.filter(isQuote).reverse();
  for (const quote of [...quotes, undefined]) {
    const [first, last] = [held.start, held.end].map((line) => blockOn(state, line, quote));
    if (!first || !last) continue;
    const next = side === 'above' ? held.start - 1 : held.end + 1;
    const nextLine = { start: next, end: next };
    if (first.isParagraph && contains(first, held) && contains(first, nextLine)) {
      return [exchanged(held, nextLine)];
    }
    const block = { start: first.start, end: last.end };
    const steps = pastBlock(state, block, quote, side);
    if (steps) return steps;
  }
  return null;
}

/** Moves the selected lines past the item or the block beside them, with all that belongs to both. */
export function reorder(side: Side): StateCommand {
  return ({ state, dispatch }) => {
    const isOne = !state.readOnly && state.selection.ranges.length === 1;
    const steps = isOne ? reordered(state, side) : null;
    if (steps) dispatch(state.update(inSteps(state, steps), { userEvent: 'move.line' }));
    return true;
  };
}
