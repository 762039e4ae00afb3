import { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { TextRange } from '../../types/source-lines.js';
import { type EditStep, inSteps } from './edit-steps.js';
import { onItems } from './item-steps.js';
import { isBlankLine, linesOf, textLineBeside } from './line-moves.js';
import {
  belongingsAt,
  columnOf,
  countedAnew,
  itemsFrom,
  markerAt,
  markerOf,
  markOf,
  neighbourOf,
  numberOf,
  renumbered,
} from './list-items.js';
import { isItem, type Place, whatStandsAt } from './text-structure.js';
import { changesWords } from './key-owner.js';
import { belongingsBehind } from './joined-lines.js';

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
      const margin = /^(?:[ \t]*>)*/.exec(place.line.text)?.[0] ?? '';
      return isSafeBelowText(state, place)
        ? []
        : [{ from: place.line.from, insert: `${margin}\n` }];
    }),
  });
}

/** Counts the items behind some that go, of which these two are the first and the last. */
function countedBehind(state: EditorState, first: SyntaxNode, last: SyntaxNode): EditStep {
  const [number, before] = [numberOf(state, first), numberOf(state, last)];
  const next = neighbourOf(last, 'nextSibling');
  return (now, done) => {
    const [from, own] = [last, next].map(
      (item) => item && markerAt(now, done.mapPos(markOf(item).from, 1))?.block,
    );
    const behind = [...itemsFrom(from ? neighbourOf(from, 'nextSibling') : null)];
    const added = own ? behind.filter((item) => item.from < own.from) : behind;
    return {
      changes: [
        ...added.flatMap((item, index) => renumbered(now, item, number + index)),
        ...countedAnew(now, own ?? null, before, number - 1 + added.length),
      ],
    };
  };
}

/** The words that go on behind an item's first line get its marker when that line goes. */
function withMarkerOf(state: EditorState, item: SyntaxNode, { line, wordsFrom }: Place): EditStep {
  const firstLine = state.doc.lineAt(markOf(item).from);
  const insert = state.sliceDoc(firstLine.from, markOf(item).from) + markerOf(state, item);
  return () => ({ changes: { from: line.from, to: wordsFrom, insert } });
}

/**
 * What a text needs before a stretch over several lines goes: what belonged to the items in there moves out
 * to where these stood, or behind the words that the last one's are joined to, and those below are counted
 * anew.
 */
export function withoutStretch(state: EditorState, { from, to }: TextRange): readonly EditStep[] {
  const { doc } = state;
  const [first, last] = [doc.lineAt(from), doc.lineAt(to)];
  const isBefore = from === first.from && to === last.from;
  const isWhole = isBefore || (from === first.to && to === last.to);
  const start = last.number + (isWhole && !isBefore ? 1 : 0);
  const next = isWhole ? textLineBeside(state, { start, end: start - 1 }, 'below') : start;
  if (next === null) return [];

  const place = whatStandsAt(state, doc.line(next).from);
  const isGone = (item: SyntaxNode | null): item is SyntaxNode =>
    item !== null && from <= markOf(item).from && markOf(item).from < to;
  const items = place.containers.filter(isItem);
  const lastGone = items
    .map((item) => (isGone(item) ? item : neighbourOf(item, 'prevSibling')))
    .find(isGone);
  if (!lastGone) return [];
  let firstGone = lastGone;
  for (let item = neighbourOf(firstGone, 'prevSibling'); isGone(item);) {
    firstGone = item;
    item = neighbourOf(firstGone, 'prevSibling');
  }

  const orphaning = items.filter(isGone);
  const inner = orphaning.at(-1);
  const isMarked = isWhole && inner !== undefined && isWrapped(state, inner, place);
  return [
    ...(isMarked ? [withMarkerOf(state, inner, place)] : []),
    ...orphaning
      .slice(0, isMarked ? -1 : undefined)
      .map((item) =>
        onItems([item], (now, { block }) =>
          isWhole || item !== inner
            ? belongingsAt(now, block, () => columnOf(now, markOf(block).from))
            : belongingsBehind(now, whatStandsAt(now, from), block),
        ),
      ),
    ...(inner
      ? [keptApart([...(next === start ? [next] : []), linesOf(state, lastGone).end + 1])]
      : []),
    ...(Number.isNaN(numberOf(state, lastGone)) ? [] : [countedBehind(state, firstGone, lastGone)]),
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
  return steps.length === 0
    ? transaction
    : [transaction, { changes: inSteps(state, steps).changes }];
});
