import type { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { EditStep } from '../edit-steps.js';
import type { TextReplacement } from '../text-changes.js';
import { isItem, type Marker } from '../text-structure.js';
import {
  belongingsColumn,
  columnOf,
  countedAnew,
  markerAt,
  markOf,
  shiftedItem,
  textColumnOf,
} from './list-items.js';

export function itemAround({ parent: list }: SyntaxNode): SyntaxNode | null {
  return list?.parent && isItem(list.parent) ? list.parent : null;
}

/** The first nested item of a list. It shows how deep its writer nests: by two blanks, four or a tab. */
export function nestedExample(item: SyntaxNode): SyntaxNode | null {
  let outer = item;
  for (let next = itemAround(outer); next; next = itemAround(outer)) outer = next;
  const items = outer.parent?.getChildren('ListItem') ?? [];
  const lists = items.flatMap((each) => [
    ...each.getChildren('BulletList'),
    ...each.getChildren('OrderedList'),
  ]);
  return lists[0]?.getChild('ListItem') ?? null;
}

/** A marker for the list that another one stands in, with its own box. */
export function markerLike(own: string, other: string, number: number): string {
  const [, mark = '', gap] = /^(\S+)(\s*)/.exec(other) ?? [];
  const box = /\[.\]\s*$/.exec(own)?.[0] ?? '';
  return mark.replace(/^\d+/, String(number)) + (gap || ' ') + box;
}

/** Brings an item to a column and gives it a marker. What stood below its text does so afterwards. */
export function placedItem(
  state: EditorState,
  { block: item, from, to }: Marker,
  column: number,
  insert: string,
): TextReplacement[] {
  const columns = column - columnOf(state, from);
  const example = nestedExample(item);
  const hasTabs = example !== null && /^\s*\t/.test(state.doc.lineAt(markOf(example).from).text);
  const [firstLine] = shiftedItem(state, item, columns, { hasTabs });
  const textBefore = textColumnOf(state, item);
  const textAfter = textColumnBehind(columnOf(state, from), insert);
  const now = belongingsColumn(state, item) ?? textAfter;
  const wider = now === textBefore ? textAfter - now : Math.max(0, textAfter - now);
  return [
    ...(firstLine ? [firstLine] : []),
    ...(insert === state.sliceDoc(from, to) ? [] : [{ from, to, insert }]),
    ...shiftedItem(state, item, columns + wider, { hasTabs, isFirstLineKept: true }),
  ];
}

/** Where the text of an item would begin behind another marker. */
export function textColumnBehind(column: number, marker: string): number {
  return column + marker.replace(/\[.\]\s*$/, '').length;
}

/** Changes items of the first text, wherever the steps before have brought them. */
export function onItems(
  items: readonly SyntaxNode[],
  changesOf: (state: EditorState, marker: Marker, index: number) => readonly TextReplacement[],
): EditStep {
  return (state, done) => ({
    changes: items.flatMap((item, index) => {
      const marker = markerAt(state, done.mapPos(markOf(item).from, 1));
      return marker ? changesOf(state, marker, index) : [];
    }),
  });
}

/** Brings items to a column, each with a marker for its new list. */
export function placed(
  items: readonly SyntaxNode[],
  column: number,
  markers: readonly string[],
): EditStep {
  return onItems(items, (state, marker, index) =>
    placedItem(state, marker, column, markers[index] ?? ''),
  );
}

/** Counts the items from one on which counted on from `before` and now follow `after`. */
export function counted(first: SyntaxNode | null, before: number, after: number): EditStep {
  return onItems(first ? [first] : [], (state, { block }) =>
    countedAnew(state, block, before, after),
  );
}
