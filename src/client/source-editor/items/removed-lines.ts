import { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { TextRange } from '../../../types/source-lines.js';
import { type EditStep, inSteps } from '../edit-steps.js';
import { changesWords } from '../key-owner.js';
import { isBlankLine, linesOf, textLineBeside } from '../line-moves.js';
import { quoteMarksOf } from '../margins.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { isItem, type Place, whatStandsAt } from '../text-structure.js';
import { counted } from './item-steps.js';
import {
  columnBehind,
  columnOf,
  countedAnew,
  itemsFrom,
  markerAt,
  markerOf,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  renumbered,
  shiftedItem,
} from './list-items.js';

/** Whether a place is in the further lines of what an item says itself. */
function isWrapped(state: EditorState, item: SyntaxNode, { line }: Place): boolean {
  const words = markOf(item).nextSibling;
  const isText = words?.name === 'Paragraph' || words?.name === 'Task';
  const isBegun = isText && words.from < state.doc.lineAt(markOf(item).from).to;
  return isBegun && line.from < words.to;
}

/** Whether a line right below a text is one by itself: code is, and items but for numbers within a list. */
function isSafeBelowText(state: EditorState, { markers, isLiteral }: Place): boolean {
  const item = markers.find(({ block }) => isItem(block))?.block;
  if (!item) return isLiteral;
  return neighbourOf(item, 'prevSibling') !== null || !(numberOf(state, item) > 1);
}

/** Keeps texts apart from what they would become a part of. */
function keptApart(lines: readonly number[]): EditStep {
  return (state) => ({
    changes: lines.flatMap((number) => {
      if (number > state.doc.lines || isBlankLine(state, number)) return [];
      const place = whatStandsAt(state, state.doc.line(number).from);
      const margin = quoteMarksOf(place.line.text);
      return isSafeBelowText(state, place)
        ? []
        : [{ from: place.line.from, insert: `${margin}\n` }];
    }),
  });
}

/** The items behind one at its level, also those of lists of another kind. */
function itemsBehind(item: SyntaxNode): readonly SyntaxNode[] {
  const items = [...itemsFrom(neighbourOf(item, 'nextSibling'))];
  for (let list = item.parent?.nextSibling; list; list = list.nextSibling) {
    items.push(...list.getChildren('ListItem'));
  }
  return items;
}

/**
 * Counts items that take the place of the one around them: in "1. a, 2. b (1. c), 3. d" without b, c is 2.
 * Lists of their own keep their numbers.
 */
function countedBetween(gone: SyntaxNode, number: number, end: number): EditStep {
  const next = neighbourOf(gone, 'nextSibling');
  return (now, done) => {
    const start = markerAt(now, done.mapPos(markOf(gone).from, 1));
    const own = next && markerAt(now, done.mapPos(markOf(next).from, 1));
    const changes: TextReplacement[] = [];
    let [count, countOfOwn] = [number, number];
    for (const item of start ? itemsBehind(start.block) : []) {
      const { from } = markOf(item);
      if (from < done.mapPos(end) || Number.isNaN(numberOf(now, item))) continue;
      const above = neighbourOf(item, 'prevSibling');
      if (from === own?.from) {
        const before = (above ? count : countOfOwn) - 1;
        return { changes: [...changes, ...countedAnew(now, item, number - 1, before)] };
      }
      if (!above) count = numberOf(now, item);
      changes.push(...renumbered(now, item, count));
      if (count === countOfOwn) countOfOwn += 1;
      count += 1;
    }
    return { changes };
  };
}

/** The words that go on behind an item's first line get its marker when that line goes. */
function withMarkerOf(state: EditorState, item: SyntaxNode, { line, wordsFrom }: Place): EditStep {
  const firstLine = state.doc.lineAt(markOf(item).from);
  const insert = state.sliceDoc(firstLine.from, markOf(item).from) + markerOf(state, item);
  return () => ({ changes: { from: line.from, to: wordsFrom, insert } });
}

/**
 * Moves what belonged to items that go to where the first of them stood: "- a (- b)" without a is "- b".
 * Where words of the last one are joined to others, it comes to belong to these.
 */
function outdented(items: readonly SyntaxNode[], gone: TextRange, isWhole: boolean): EditStep {
  return (now, done) => {
    const left = items.map((item) => ({
      block: markerAt(now, done.mapPos(markOf(item).from, 1))?.block,
      end: done.mapPos(item.to, 1),
    }));
    const outer = left[0]?.block;
    const above = whatStandsAt(now, gone.from);
    const isInItem = above.containers.some(isItem);
    const changes: TextReplacement[] = [];
    let start = isWhole ? done.mapPos(gone.to) : now.doc.lineAt(done.mapPos(gone.to)).to;
    for (const { block, end } of left.toReversed()) {
      const lines = (columns: number) =>
        (outer ? shiftedItem(now, outer, columns) : []).filter(
          ({ from }) => start <= from && from < end,
        );
      const [first] = lines(0);
      if (outer && block && first) {
        const column = columnOf(now, first.to);
        const isJoined = !isWhole && isInItem && end === left.at(-1)?.end;
        const target = isJoined
          ? columnBehind(now, above, block, column)
          : columnOf(now, markOf(outer).from);
        changes.push(...lines(target - column));
      }
      start = end;
    }
    return { changes };
  };
}

/** Items of one list that go, one below the other. */
interface Gone {
  readonly last: SyntaxNode;
  /** Of the first one. */
  readonly number: number;
}

/** Those that an item is one of, or right below of. */
function goneBeside(
  state: EditorState,
  item: SyntaxNode,
  isGone: (item: SyntaxNode) => boolean,
): readonly Gone[] {
  const last = isGone(item) ? item : neighbourOf(item, 'prevSibling');
  if (!last || !isGone(last)) return [];
  let first = last;
  for (let above: SyntaxNode | null = last; above && isGone(above);) {
    first = above;
    above = neighbourOf(above, 'prevSibling');
  }
  return [{ last, number: numberOf(state, first) }];
}

/**
 * What a text needs before a stretch over several lines goes: what belonged to the items in there moves out
 * to where these stood, or behind the words that the last one's are joined to, and those below are counted
 * anew.
 */
function withoutStretch(state: EditorState, { from, to }: TextRange): readonly EditStep[] {
  const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)];
  const isBefore = from === first.from && to === last.from;
  const isWhole = isBefore || (from === first.to && to === last.to);
  const start = last.number + (isWhole && !isBefore ? 1 : 0);
  const next = isWhole ? textLineBeside(state, { start, end: start - 1 }, 'below') : start;
  if (next === null) return [];

  const place = whatStandsAt(state, state.doc.line(next).from);
  const isGone = (item: SyntaxNode) => from <= markOf(item).from && markOf(item).from < to;
  const items = place.containers.filter(isItem);
  const gone = items.flatMap((item) => goneBeside(state, item, isGone));
  const steps = gone.map((run) =>
    counted(neighbourOf(run.last, 'nextSibling'), numberOf(state, run.last), run.number - 1),
  );
  const [outer] = gone;
  const left = items.filter(isGone);
  const inner = left.at(-1);
  if (!outer || !inner) return steps;

  const lines = [...(next === start ? [next] : []), linesOf(state, outer.last).end + 1];
  const isCounted = numberAfter(state, outer.last) > numberOf(state, outer.last);
  return [
    ...steps,
    ...(isWhole && isWrapped(state, inner, place) ? [withMarkerOf(state, inner, place)] : []),
    outdented(left, { from, to }, isWhole),
    keptApart(lines),
    ...(isCounted ? [countedBetween(outer.last, outer.number, to)] : []),
  ];
}

/** What belongs to an item stays what it is when the item's own line is cut or deleted. */
export const belongingsStay = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  // Keys at a lone cursor see to it themselves.
  const isLine = transaction.isUserEvent('delete.cut') || transaction.isUserEvent('delete.line');
  if (!changesWords(transaction) || (state.selection.main.empty && !isLine)) return transaction;
  const stretches: TextRange[] = [];
  changes.iterChangedRanges((from, to) => {
    if (to > state.doc.lineAt(from).to) stretches.push({ from, to });
  });
  const [stretch] = stretches;
  if (!stretch || stretches.length > 1) return transaction;
  const steps = withoutStretch(state, stretch);
  if (steps.length === 0) return transaction;
  // What goes need not be changed before.
  const around = replacementsOf(inSteps(state, steps).changes).filter(
    ({ from, to }) => to <= stretch.from || from >= stretch.to,
  );
  return [transaction, { changes: around }];
});
