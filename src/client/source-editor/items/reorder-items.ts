import type { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { SourceLineRange } from '../../../types/source-lines.js';
import type { EditStep } from '../edit-steps.js';
import { exchanged, type Gap, linesOf, passing, type Side, textLineBeside } from '../line-moves.js';
import { isQuote, withParents } from '../text-structure.js';
import { areOfKind, blockBeside, outerItemOn } from './block-lines.js';
import { counted, itemAround, markerLike, onItems, placed } from './item-steps.js';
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

/** Items change places with one beside them, and the numbers stay where they are. */
export function pastItem(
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

/** Items leave their list where that ends. */
export function outOfList(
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
