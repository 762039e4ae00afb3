import { countColumn, type EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { TextRange } from '../../../types/source-lines.js';
import type { TextReplacement } from '../text-changes.js';
import {
  isItem,
  isQuote,
  type Marker,
  type Place,
  whatStandsAt,
  withParents,
} from '../text-structure.js';

const TAB_WIDTH = 4;

/** From here on what is indented is code, and no item. */
export const CODE_INDENT = 4;

/** How far something stands from the margin. */
export function columnOf(state: EditorState, position: number): number {
  const { from, text } = state.doc.lineAt(position);
  return countColumn(text, TAB_WIDTH, position - from);
}

/** An item's own node may begin with the blanks before its marker. */
export function markOf(item: SyntaxNode): SyntaxNode {
  return item.firstChild ?? item;
}

/** Where the text of an item begins. What belongs to the item stands there or deeper. */
export function textColumnOf(state: EditorState, item: SyntaxNode): number {
  const { to } = markOf(item);
  const { from, text } = state.doc.lineAt(to);
  const gap = text.slice(to - from).search(/\S|$/);
  const [end, start] = [columnOf(state, to), columnOf(state, to + gap)];
  return gap === 0 || start - end > CODE_INDENT ? end + 1 : start;
}

/** NaN in a list without numbers. */
export function numberOf(state: EditorState, item: SyntaxNode): number {
  const { from, to } = markOf(item);
  return Number.parseInt(state.sliceDoc(from, to), 10);
}

/** Where the number stands, which the marker ends with a dot or a bracket. */
function numberRangeOf(item: SyntaxNode): TextRange {
  const { from, to } = markOf(item);
  return { from, to: to - 1 };
}

export function neighbourOf(
  item: SyntaxNode,
  side: 'nextSibling' | 'prevSibling',
): SyntaxNode | null {
  let node = item[side];
  // Between the items of a quoted list stand the marks of the quote.
  while (node && !isItem(node)) node = node[side];
  return node;
}

/** An item and those below it in its list. */
export function* itemsFrom(first: SyntaxNode | null): Generator<SyntaxNode> {
  for (let item = first; item; item = neighbourOf(item, 'nextSibling')) yield item;
}

/** Whether empty lines stand between the items of a list, and not only where two lists meet. */
export function isLoose({ doc }: EditorState, { parent }: SyntaxNode): boolean {
  const items = parent?.getChildren('ListItem').slice(0, 3) ?? [];
  const isApart = (item: SyntaxNode, index: number) =>
    doc.lineAt(item.from).number > doc.lineAt(items[index]?.to ?? item.from).number + 1;
  return items.length > 1 && items.slice(1).every(isApart);
}

/** The list that an item ends with, which another one would join there. */
export function lastListOf({ lastChild }: SyntaxNode): SyntaxNode | null {
  return lastChild?.name.endsWith('List') ? lastChild : null;
}

/** The blanks at the start of an item's lines; text that only goes on there has none of its own. */
function indentationsOf(state: EditorState, item: SyntaxNode): TextReplacement[] {
  const quotes = [...withParents(item)].filter(isQuote).length;
  const marks = new RegExp(`^(?:[ \\t]*>){${quotes}}`);
  const last = state.doc.lineAt(item.to).number;
  const found: TextReplacement[] = [];
  for (let { number } = state.doc.lineAt(item.from); number <= last; number += 1) {
    const { from, text } = state.doc.line(number);
    const quote = marks.exec(text)?.[0];
    if (quote === undefined) continue;
    const length = text.slice(quote.length).search(/\S/);
    const start = from + quote.length;
    if (length >= 0) found.push({ from: start, to: start + length, insert: quote && ' ' });
  }
  return found;
}

/** How far an item stands from the margin, or from that of the quote it is in. */
export function indentOf(state: EditorState, item: SyntaxNode): number {
  const [{ from, insert: margin }] = [...indentationsOf(state, item), { from: 0, insert: '' }];
  return columnOf(state, markOf(item).from) - columnOf(state, from) - margin.length;
}

/** Moves the lines of an item sideways, or only those below its first one. */
export function shiftedItem(
  state: EditorState,
  item: SyntaxNode,
  columns: number,
  { isFirstLineKept = false, hasTabs = false } = {},
): TextReplacement[] {
  const firstLine = state.doc.lineAt(item.from);
  return indentationsOf(state, item)
    .filter(({ from }) => !isFirstLineKept || from > firstLine.to)
    .map(({ from, to, insert: margin }) => {
      const start = columnOf(state, from);
      const width = Math.max(margin.length, columnOf(state, to) + columns - start);
      const isTabbed = start === 0 && (hasTabs || state.sliceDoc(from, to).includes('\t'));
      const tabs = isTabbed ? Math.floor(width / TAB_WIDTH) : 0;
      return { from, to, insert: '\t'.repeat(tabs) + ' '.repeat(width - tabs * TAB_WIDTH) };
    });
}

/** How far from the margin the first thing stands that belongs to an item; null where nothing does. */
export function belongingsColumn(state: EditorState, item: SyntaxNode): number | null {
  const firstLine = state.doc.lineAt(item.from);
  const columns: number[] = [];
  for (let child = item.firstChild; child; child = child.nextSibling) {
    if (child.from <= firstLine.to || child.name === 'QuoteMark') continue;
    const { to } = state.doc.lineAt(child.from);
    columns.push(columnOf(state, child.from + state.sliceDoc(child.from, to).search(/\S/)));
  }
  return columns.length === 0 ? null : Math.min(...columns);
}

/** Brings what belongs to an item to a column, where something else than the item's text is above it. */
export function belongingsAt(
  state: EditorState,
  item: SyntaxNode,
  columnFor: (now: number) => number,
): TextReplacement[] {
  const now = belongingsColumn(state, item);
  if (now === null) return [];
  return shiftedItem(state, item, columnFor(now) - now, { isFirstLineKept: true });
}

/** Where something that belongs to an item stands when its words come to the end of another line. */
export function columnBehind(
  state: EditorState,
  { containers }: Place,
  item: SyntaxNode,
  column: number,
): number {
  const around = containers.findLast(isItem);
  const { from } = markOf(item);
  if (!around) return columnOf(state, from);
  const nesting = columnOf(state, markOf(around).from) - columnOf(state, from);
  return Math.max(textColumnOf(state, around), column + nesting);
}

/** Whether something in a list stands deeper than below a text: it goes by a step of its own. */
function isStepped(state: EditorState, { parent }: SyntaxNode): boolean {
  const items = parent?.getChildren('ListItem') ?? [];
  return items.some((item) => (belongingsColumn(state, item) ?? 0) > textColumnOf(state, item));
}

/** Gives an item another number. What belongs to it stays below its text. */
export function renumbered(
  state: EditorState,
  item: SyntaxNode,
  number: number,
): TextReplacement[] {
  const change = { ...numberRangeOf(item), insert: String(number) };
  const wider = change.insert.length - (change.to - change.from);
  const isBelowText = wider !== 0 && belongingsColumn(state, item) === textColumnOf(state, item);
  const isMoved = isBelowText && (wider > 0 || !isStepped(state, item));
  return [change, ...(isMoved ? shiftedItem(state, item, wider, { isFirstLineKept: true }) : [])];
}

/** Counts the items from one on anew, which counted on from `before` and now follow `after`. */
export function countedAnew(
  state: EditorState,
  first: SyntaxNode | null,
  before: number,
  after: number,
): TextReplacement[] {
  if (before === after) return [];
  const changes: TextReplacement[] = [];
  let number = before + 1;
  for (const item of itemsFrom(first)) {
    // Other numbers are there on purpose.
    if (numberOf(state, item) !== number) break;
    changes.push(...renumbered(state, item, number - before + after));
    number += 1;
  }
  return changes;
}

/** Counts the items below one that leaves its list. */
export function countedWithout(state: EditorState, item: SyntaxNode): TextReplacement[] {
  const number = numberOf(state, item);
  return countedAnew(state, neighbourOf(item, 'nextSibling'), number, number - 1);
}

/** The number behind an item's own: some writers give the same one to all. */
export function numberAfter(state: EditorState, item: SyntaxNode): number {
  const number = numberOf(state, item);
  const neighbours = [neighbourOf(item, 'prevSibling'), neighbourOf(item, 'nextSibling')];
  const isCounted = !neighbours.some((other) => other && numberOf(state, other) === number);
  return isCounted ? number + 1 : number;
}

/** The marker of the item that begins at a place. */
export function markerAt(state: EditorState, position: number): Marker | undefined {
  return whatStandsAt(state, position).markers.find(({ from }) => from === position);
}

/** The marker of an item, with the blanks behind it and its box. */
export function markerOf(state: EditorState, item: SyntaxNode): string {
  const { from, to } = markerAt(state, markOf(item).from) ?? markOf(item);
  return state.sliceDoc(from, to);
}

/** What stands between the mark of an item and its first word: blanks, and a task's box. */
function gapOf({ doc }: EditorState, item: SyntaxNode): string {
  const { to } = markOf(item);
  const line = doc.lineAt(to);
  return /^\s*(?:\[[ x]\]\s+)?/i.exec(line.text.slice(to - line.from))?.[0] ?? '';
}

/**
 * The marker that another item would get below one, with an open box where that has one. A blank that was
 * typed before the words of one item is not for the others.
 */
export function markerBelow(state: EditorState, item: SyntaxNode, number: number): string {
  const { from, to } = markOf(item);
  const own = gapOf(state, item) || ' ';
  const gap = (item.parent?.getChildren('ListItem') ?? [])
    .map((each) => gapOf(state, each))
    .filter((each) => each !== '' && each.includes('[') === own.includes('['))
    .reduce((shortest, each) => (each.length < shortest.length ? each : shortest), own);
  return state.sliceDoc(from, to).replace(/^\d+/, String(number)) + gap.replace(/x/i, ' ');
}
