import type { EditorState, StateCommand, TransactionSpec } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import { type EditStep, inSteps } from '../edit-steps.js';
import { previewBlockAt } from '../previews/live-previews.js';
import type { TextReplacement } from '../text-changes.js';
import { isGap, isItem, type Place, whatStandsAt } from '../text-structure.js';
import {
  counted,
  itemAround,
  markerLike,
  nestedExample,
  onItems,
  placed,
  placedItem,
  textColumnBehind,
} from './item-steps.js';
import {
  CODE_INDENT,
  columnOf,
  indentOf,
  itemsFrom,
  lastListOf,
  markerBelow,
  markerOf,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  shiftedItem,
  textColumnOf,
} from './list-items.js';

export type IndentDirection = 'indent' | 'outdent';

/** How far an item moves that has no other one to go by, and a line of code. */
const STEP = 2;

/** What looks like an item in the frontmatter, or where it stands too deep to be one. */
const ITEM = /^\s*(?:[-*+]|\d+\.)(?:\s|$)/;

/** Further in or out, where there is no other item to go by. */
function shifted(state: EditorState, item: SyntaxNode, columns: number): EditStep {
  return placed([item], columnOf(state, markOf(item).from) + columns, [markerOf(state, item)]);
}

/** Where an item has to stand to be the first one nested in another. */
function nestedColumn(state: EditorState, around: SyntaxNode, example: SyntaxNode | null): number {
  const textColumn = textColumnOf(state, around);
  const exampleAround = example && itemAround(example);
  if (!exampleAround) return textColumn;
  const column = columnOf(state, markOf(example).from);
  // Lists are nested either below the text, or by the same step everywhere.
  if (column === textColumnOf(state, exampleAround)) return textColumn;
  const stepped =
    columnOf(state, markOf(around).from) + column - columnOf(state, markOf(exampleAround).from);
  return stepped < textColumn || stepped >= textColumn + CODE_INDENT ? textColumn : stepped;
}

/** Into the item above; null where there is none. */
function movedIn(state: EditorState, item: SyntaxNode): readonly EditStep[] | null {
  const above = neighbourOf(item, 'prevSibling');
  if (!above) {
    const isDeepest = itemAround(item) !== null || indentOf(state, item) + STEP >= CODE_INDENT;
    return isDeepest ? null : [shifted(state, item, STEP)];
  }
  const last = lastListOf(above)?.lastChild;
  // Right below a text only a list that begins with 1 is one.
  const number = last ? numberAfter(state, last) : 1;
  const column = last
    ? columnOf(state, markOf(last).from)
    : nestedColumn(state, above, nestedExample(item));
  return [
    counted(neighbourOf(item, 'nextSibling'), numberOf(state, item), numberOf(state, item) - 1),
    placed([item], column, [
      markerLike(markerOf(state, item), markerOf(state, last ?? item), number),
    ]),
  ];
}

/** The items below one that moves out come to belong to it, where its text will begin. */
function takenAlong(state: EditorState, item: SyntaxNode, textColumn: number): TextReplacement[] {
  const below = neighbourOf(item, 'nextSibling');
  if (!below) return [];
  const missing = Math.max(0, textColumn - columnOf(state, markOf(below).from));
  const changes = [...itemsFrom(below)].flatMap((each) => shiftedItem(state, each, missing));
  // An item that says nothing yet has only what stands right below it.
  const gap = { from: state.doc.lineAt(item.from).to, to: state.doc.lineAt(below.from).from - 1 };
  const isEmpty = isGap(state.sliceDoc(markOf(item).to, gap.to));
  return isEmpty ? [...changes, { ...gap, insert: '' }] : changes;
}

/** Out of the item around it, and on with the list that it comes to; null at the margin. */
function movedOut(
  state: EditorState,
  item: SyntaxNode,
  isEmpty: boolean,
): readonly EditStep[] | null {
  const around = itemAround(item);
  if (!around) {
    const indent = Math.min(STEP, indentOf(state, item));
    return indent === 0 ? null : [shifted(state, item, -indent)];
  }
  const column = columnOf(state, markOf(around).from);
  const number = numberAfter(state, around);
  const marker = isEmpty
    ? markerBelow(state, around, number)
    : markerLike(markerOf(state, item), markerOf(state, around), number);
  const ownList = lastListOf(item)?.lastChild;
  const ownLast = (ownList && numberOf(state, ownList)) || 0;
  return [
    counted(neighbourOf(item, 'nextSibling'), numberOf(state, item), ownLast),
    counted(neighbourOf(around, 'nextSibling'), numberOf(state, around), number),
    onItems([item], (now, current) => [
      ...placedItem(now, current, column, marker),
      ...takenAlong(now, current.block, textColumnBehind(column, marker)),
    ]),
  ];
}

/** Between fences all lines can move, in other data those that look like items. */
function lineMove(
  state: EditorState,
  { line, wordsFrom, around }: Place,
  direction: IndentDirection,
): TransactionSpec | null {
  const code = around.find(({ name }) => name === 'FencedCode');
  const isFence = [code?.firstChild, code?.lastChild].some(
    (mark) => mark?.name === 'CodeMark' && line.from <= mark.from && mark.to <= line.to,
  );
  if (code ? isFence : !ITEM.test(line.text)) return null;
  if (direction === 'indent') {
    const changes = { from: wordsFrom, insert: ' '.repeat(STEP) };
    const { head } = state.selection.main;
    return { changes, selection: { anchor: head < wordsFrom ? head : head + STEP } };
  }
  const blanks = /(?:\t| {1,2})$/.exec(state.sliceDoc(line.from, wordsFrom))?.[0] ?? '';
  const from = wordsFrom - blanks.length;
  const isMargin = code && columnOf(state, from) < columnOf(state, code.from);
  return blanks === '' || isMargin ? null : { changes: { from, to: wordsFrom } };
}

/** What Tab does to the line or the item that the cursor is in; null where that cannot move. */
function moved(
  state: EditorState,
  place: Place,
  direction: IndentDirection,
): TransactionSpec | null {
  const { line, markers, containers, wordsFrom, isLiteral } = place;
  if (isLiteral) return lineMove(state, place, direction);
  const item = markers.map(({ block }) => block).find(isItem) ?? containers.findLast(isItem);
  if (!item) return null;
  const steps =
    direction === 'indent'
      ? movedIn(state, item)
      : movedOut(state, item, markers.length > 0 && wordsFrom === line.to);
  return steps && inSteps(state, steps);
}

/** Whether Tab stays in the text, where it would leave a paragraph. */
function keepsTab(state: EditorState, { line, containers, isLiteral }: Place): boolean {
  const type = previewBlockAt(state, line.number)?.type;
  return isLiteral || containers.some(isItem) || type === 'mdx' || type === 'table';
}

/**
 * Moves the list item at the cursor with all that belongs to it, or a line of code. Where none can move,
 * the key does nothing, and in paragraphs it is left to others.
 */
export function moveItem(direction: IndentDirection): StateCommand {
  return ({ state, dispatch }) => {
    const { ranges, main } = state.selection;
    const ends = ranges.flatMap(({ from, to }) => [from, to]);
    const places = ends.map((position) => whatStandsAt(state, position));
    if (state.readOnly || !places.some((place) => keepsTab(state, place))) return false;
    const spec =
      ranges.length === 1 && main.empty && places[0] && moved(state, places[0], direction);
    if (spec) dispatch(state.update(spec, { userEvent: 'input.indent' }));
    return true;
  };
}
