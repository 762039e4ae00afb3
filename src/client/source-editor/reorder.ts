import type { EditorState, StateCommand } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { SourceLineRange } from '../../types/source-lines.js';
import { type EditStep, inSteps } from './edit-steps.js';
import { counted, itemAround, markerLike, onItems, placed } from './item-steps.js';
import { exchanged, type Gap, linesOf, passing, type Side, textLineBeside } from './line-moves.js';
import {
  columnOf,
  isLoose,
  markerOf,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  renumbered,
} from './list-items.js';
import { isItem, isQuote, withParents } from './text-structure.js';
import { previewBlockAt } from './live-previews.js';
import { heldItems, heldLines, placeOn } from './held-lines.js';

const contains = (outer: SourceLineRange, inner: SourceLineRange): boolean =>
  outer.start <= inner.start && inner.end <= outer.end;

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
  return { start: start + 1, end: end - 1, hasFields: block.name === 'Frontmatter' };
}

/** A line of data, or a field with the lines of its value. */
function partOf({ doc }: EditorState, { start, end, hasFields }: Data, line: number) {
  const isValue = (number: number) => hasFields && /^[\s-]/.test(doc.line(number).text);
  let [first, last] = [line, line];
  while (first > start && isValue(first)) first -= 1;
  while (last < end && isValue(last + 1)) last += 1;
  return { start: first, end: last };
}

interface Block extends SourceLineRange {
  readonly isParagraph: boolean;
}

/** The block of a document, or of a quote in it, that a line belongs to. */
function blockOn(state: EditorState, line: number, quote: SyntaxNode | undefined): Block | null {
  const { around } = placeOn(state, line);
  const outer = quote
    ? around.findIndex((node) => isQuote(node) && node.from === quote.from)
    : around.length - 1;
  const block = around[outer - 1];
  if (!block || block.name === 'Frontmatter') return null;
  const preview = previewBlockAt(state, line);
  if (preview) return { start: preview.startLine, end: preview.endLine, isParagraph: false };
  const { start, end } = linesOf(state, block);
  if (block.name !== 'Paragraph') return { start, end, isParagraph: false };
  // A picture or a component may stand right beside a text.
  let [first, last] = [line, line];
  while (first > start && !previewBlockAt(state, first - 1)) first -= 1;
  while (last < end && !previewBlockAt(state, last + 1)) last += 1;
  return { start: first, end: last, isParagraph: true };
}

/** Items change places with one beside them, and the numbers stay where they are. */
function pastItem(
  state: EditorState,
  held: SourceLineRange,
  items: readonly SyntaxNode[],
  passed: SyntaxNode,
): readonly EditStep[] {
  const lines = linesOf(state, passed);
  const isUp = lines.start < held.start;
  const [before, after] = [
    [passed, ...items],
    [...items, passed],
  ];
  const numbers = (isUp ? before : after).map((item) => numberOf(state, item));
  // Who stands further in would be nested below another one.
  const column = Math.min(...before.map((item) => columnOf(state, markOf(item).from)));
  return [
    placed(
      before,
      column,
      before.map((item) => markerOf(state, item)),
    ),
    onItems(isUp ? after : before, (now, { block }, index) => {
      const number = numbers[index] ?? Number.NaN;
      return Number.isNaN(number) ? [] : renumbered(now, block, number);
    }),
    exchanged(held, lines),
  ];
}

/** Where items go that leave their list. */
interface Landing {
  readonly passed: SourceLineRange | null;
  /** The item of another list that they come to stand beside, and whose kind they take. */
  readonly beside: SyntaxNode | null;
  readonly isBehind: boolean;
  readonly gaps: readonly [Gap, Gap, Gap];
}

/** Nested items pass what is left of the one around them. */
function besideItem(
  state: EditorState,
  held: SourceLineRange,
  around: SyntaxNode,
  side: Side,
): Landing {
  const { start, end } = linesOf(state, around);
  const gap = isLoose(state, around) ? 1 : 0;
  const line = textLineBeside(state, held, side);
  if (side === 'above') {
    const passed = { start, end: line ?? start };
    return { passed, beside: around, isBehind: false, gaps: [null, gap, null] };
  }
  const passed = line !== null && line <= end ? { start: line, end } : null;
  return { passed, beside: around, isBehind: true, gaps: ['some', gap, null] };
}

/** The block of a line beside held ones; null where they are a part of it. */
function blockBeside(
  state: EditorState,
  held: SourceLineRange,
  line: number,
  quote: SyntaxNode | undefined,
): Block | null {
  const block = blockOn(state, line, quote);
  return block && (block.end < held.start || block.start > held.end) ? block : null;
}

/** The item of the outermost list, in a quote or the document, that a line belongs to. */
function outerItemOn(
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
function areOfKind(state: EditorState, one: SyntaxNode | null, other: SyntaxNode | null): boolean {
  const [mark, otherMark] = [one, other].map(
    (item) => item && state.sliceDoc(markOf(item).to - 1, markOf(item).to),
  );
  return mark !== null && mark === otherMark;
}

/** The others pass the block beside their list, and join the list behind it. */
function besideBlock(
  state: EditorState,
  held: SourceLineRange,
  item: SyntaxNode,
  side: Side,
): Landing | null {
  const quote = [...withParents(item)].find(isQuote);
  const line = textLineBeside(state, held, side);
  const passed = line === null ? null : blockBeside(state, held, line, quote);
  if (!passed) return null;
  const other = outerItemOn(state, textLineBeside(state, passed, side), quote);
  const beside = areOfKind(state, item, other) ? other : null;
  const gap = !beside ? 'some' : isLoose(state, beside) ? 1 : 0;
  return side === 'above'
    ? { passed, beside, isBehind: true, gaps: [gap, 'some', 'some'] }
    : { passed, beside, isBehind: false, gaps: ['some', 'some', gap] };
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

function outOfList(
  state: EditorState,
  held: SourceLineRange,
  items: readonly SyntaxNode[],
  side: Side,
): readonly EditStep[] | null {
  const [first, last] = [items[0], items.at(-1)];
  const around = first && itemAround(first);
  const landing = around
    ? besideItem(state, held, around, side)
    : first && besideBlock(state, held, first, side);
  if (!first || !last || !landing) return null;
  const { beside, isBehind, passed, gaps } = landing;
  const after = beside ? numberAfter(state, beside) : 1;
  const number = beside && !isBehind ? numberOf(state, beside) : after;
  const step = beside && after === numberOf(state, beside) ? 0 : 1;
  const below = beside && isBehind ? neighbourOf(beside, 'nextSibling') : beside;
  const markers = items.map((item, index) =>
    markerLike(markerOf(state, item), markerOf(state, beside ?? item), number + index * step),
  );
  return [
    counted(neighbourOf(last, 'nextSibling'), numberOf(state, last), numberOf(state, first) - 1),
    placed(items, columnOf(state, markOf(beside ?? first).from), markers),
    ...(passed ? passing(held, passed, gaps) : []),
    counted(below, number - 1, number - 1 + items.length * step),
  ];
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
