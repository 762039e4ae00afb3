import { EditorState, type TransactionSpec } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SyntaxNode } from '@lezer/common';
import type { TextReplacement } from './editing-aids.js';
import { markdownSyntax } from './markdown-syntax.js';
import { inSteps } from './edit-steps.js';
import { counted, markerLike, placed } from './item-steps.js';
import {
  isLoose,
  itemsFrom,
  markerOf,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
} from './list-items.js';
import { isItem, whatStandsAt } from './text-structure.js';
import { blockInsertion } from './block-insertion.js';

const BOX = /\[.\]/;
const NEXT_ITEM = /\n[ \t>]*(?:[-*+]|\d+[.)])\s/;

/** Several items that are copied from the first word on are whole, or nobody could tell how deep they stood. */
export const copiedItemsAreWhole = EditorView.clipboardOutputFilter.of((text, state) => {
  const { from, to, empty } = state.selection.main;
  if (empty || state.selection.ranges.length > 1 || !NEXT_ITEM.test(text)) return text;
  const { line, markers, wordsFrom } = whatStandsAt(state, from);
  const item = markers.findLast(({ block }) => isItem(block));
  if (!item || from !== wordsFrom) return text;
  const margin = state.sliceDoc(line.from, item.from);
  return state.sliceDoc(item.from, to).replaceAll(`\n${margin}`, '\n');
});

/** A text that is nothing but a list, and the items of that. */
interface List {
  readonly state: EditorState;
  readonly items: readonly SyntaxNode[];
}

function listOf(text: string): List | null {
  const lines = text.trimEnd().split('\n');
  const indent = /^[ \t]*/.exec(lines[0] ?? '')?.[0] ?? '';
  const doc = lines.map((line) => line.replace(indent, '')).join('\n');
  const state = EditorState.create({ doc, extensions: markdownSyntax });
  const [marker] = whatStandsAt(state, 0).markers;
  const list = marker && isItem(marker.block) ? marker.block.parent : null;
  return list && list.to === doc.length
    ? { state, items: [...itemsFrom(marker?.block ?? null)] }
    : null;
}

/** A list as it has to be written to go on with that of an item, but for the margin of its first line. */
function writtenLike(
  { state, items }: List,
  {
    marker,
    margin,
    numberOfItem,
  }: {
    readonly marker: string;
    readonly margin: string;
    readonly numberOfItem: (index: number) => number;
  },
): string {
  const markers = items.map((item, index) => {
    const own = markerOf(state, item);
    const box = BOX.test(marker) && !BOX.test(own) ? '[ ] ' : '';
    return markerLike(own + box, marker, numberOfItem(index));
  });
  const { changes } = inSteps(state, [placed(items, 0, markers)]);
  return changes
    .apply(state.doc)
    .toString()
    .replace(
      /\n(.*)/g,
      (_break, line: string) => `\n${line === '' ? margin.trimEnd() : margin + line}`,
    );
}

/** Items that are pasted into an empty one take its place, and else they come above or below it. */
export function pastedItems(
  state: EditorState,
  { from, to, insert }: TextReplacement,
): TransactionSpec | null {
  const { line, markers, containers, wordsFrom, isLiteral } = whatStandsAt(state, from);
  const item = markers.findLast(({ block }) => isItem(block))?.block ?? containers.findLast(isItem);
  const isEmptied = markers.length > 0 && from <= wordsFrom && to === line.to;
  const isReplaced = isEmptied || (markers.length > 0 && wordsFrom === line.to);
  const list = !isLiteral && (isReplaced || from === to) ? listOf(insert) : null;
  if (!list) return null;
  if (!item) {
    const text = list.state.doc.toString();
    if (from <= wordsFrom || list.items.length === 1) return null;
    const block = blockInsertion(state, { from, to }, { text, cursorOffset: text.length });
    return {
      changes: { from, insert: block.text },
      selection: { anchor: from + block.cursorOffset },
    };
  }

  const { from: start } = markOf(item);
  const margin = state.sliceDoc(state.doc.lineAt(start).from, start).replace(/[^\s>]/g, ' ');
  const lineBreak = `${isLoose(state, item) ? `\n${margin.trimEnd()}` : ''}\n${margin}`;
  const isBelow = !isReplaced && from > wordsFrom;
  const number = numberOf(state, item);
  const step = numberAfter(state, item) - number;
  const first = isBelow ? number + step : number;
  const marker = markerOf(state, item);
  const written = writtenLike(list, {
    marker,
    margin,
    numberOfItem: (index) => first + index * step,
  });
  const [before, behind] = [isBelow ? lineBreak : '', isBelow || isReplaced ? '' : lineBreak];
  const place = isBelow ? item.to : start;
  return {
    ...inSteps(state, [
      () => ({
        changes: {
          from: place,
          to: isReplaced ? line.to : place,
          insert: before + written + behind,
        },
      }),
      behind === ''
        ? counted(neighbourOf(item, 'nextSibling'), number, first + (list.items.length - 1) * step)
        : counted(item, number - 1, number + (list.items.length - 1) * step),
    ]),
    selection: { anchor: place + before.length + written.length },
  };
}
