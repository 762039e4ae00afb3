import { countColumn, type EditorState, type Line, type StateCommand } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { TextReplacement } from './editing-aids.js';
import {
  CODE_INDENT,
  columnOf,
  countedAnew,
  countedWithout,
  indentOf,
  itemsFrom,
  lastListOf,
  markerBelow,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  shiftedItem,
  TAB_WIDTH,
  textColumnOf,
} from './list-items.js';
import { isItem, type Marker, whatStandsAt } from './text-structure.js';

export type IndentDirection = 'indent' | 'outdent';

/** How far an item moves that has no other one to go by. */
const STEP = 2;

function itemAround({ parent: list }: SyntaxNode): SyntaxNode | null {
  return list?.parent && isItem(list.parent) ? list.parent : null;
}

/** The first nested item of the list that an item belongs to; others are nested as it is. */
function nestedExample(item: SyntaxNode): SyntaxNode | null {
  let outer = item;
  for (let next = itemAround(outer); next; next = itemAround(outer)) outer = next;
  const items = outer.parent?.getChildren('ListItem') ?? [];
  const lists = items.flatMap((each) => [
    ...each.getChildren('BulletList'),
    ...each.getChildren('OrderedList'),
  ]);
  return lists[0]?.getChild('ListItem') ?? null;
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

interface Move {
  readonly column: number;
  /** Of the moved item, where it has one. */
  readonly number: number;
  /** Where it gets another one. */
  readonly marker?: string;
  /** What happens to the items around it. */
  readonly others: readonly TextReplacement[];
}

/** Into the item above. */
function movedIn(state: EditorState, item: SyntaxNode): Move | null {
  const column = columnOf(state, markOf(item).from);
  const number = numberOf(state, item);
  const above = neighbourOf(item, 'prevSibling');
  if (!above) {
    const isDeepest = itemAround(item) !== null || indentOf(state, item) + STEP >= CODE_INDENT;
    return isDeepest ? null : { column: column + STEP, number, others: [] };
  }
  const list = lastListOf(above);
  const first = list?.getChild('ListItem');
  const last = list?.name === item.parent?.name ? list?.lastChild : null;
  return {
    column: first
      ? columnOf(state, markOf(first).from)
      : nestedColumn(state, above, nestedExample(item)),
    // Right below a text only a list that begins with 1 is one.
    number: last ? numberAfter(state, last) : 1,
    others: countedWithout(state, item),
  };
}

/** The items below one that moves out come to belong to it, where its text will begin. */
function takenAlong(state: EditorState, item: SyntaxNode, textColumn: number): TextReplacement[] {
  const below = neighbourOf(item, 'nextSibling');
  if (!below) return [];
  const last = lastListOf(item)?.lastChild;
  const changes = countedAnew(
    state,
    below,
    numberOf(state, item),
    last ? numberOf(state, last) || 0 : 0,
  );
  const missing = textColumn - columnOf(state, markOf(below).from);
  if (missing > 0) {
    for (const each of itemsFrom(below)) changes.push(...shiftedItem(state, each, missing));
  }
  // An item that says nothing yet has only what stands right below it.
  const { to } = state.doc.lineAt(item.from);
  const gap = { from: to, to: state.doc.lineAt(below.from).from - 1, insert: '' };
  const isEmpty = /^[\s>]*$/.test(state.sliceDoc(markOf(item).to, gap.to));
  return isEmpty ? [...changes, gap] : changes;
}

/** Out of the item around it. While it says nothing, it goes on the list that it comes to. */
function movedOut(state: EditorState, item: SyntaxNode, isEmpty: boolean): Move | null {
  const column = columnOf(state, markOf(item).from);
  const number = numberOf(state, item);
  const around = itemAround(item);
  if (!around) {
    const indent = Math.min(STEP, indentOf(state, item));
    return indent === 0 ? null : { column: column - indent, number, others: [] };
  }
  const target = columnOf(state, markOf(around).from);
  const taken = takenAlong(state, item, target + textColumnOf(state, item) - column);
  if (!isEmpty && around.parent?.name !== item.parent?.name) {
    return { column: target, number: 1, others: taken };
  }
  const next = numberAfter(state, around);
  const after = neighbourOf(around, 'nextSibling');
  const counted = countedAnew(state, after, numberOf(state, around), next);
  const marker = isEmpty ? { marker: markerBelow(state, around, next) } : {};
  return { column: target, number: next, ...marker, others: [...taken, ...counted] };
}

/** Moves an item with all that belongs to it; null where it cannot go. */
function moveChanges(
  state: EditorState,
  { block: item, from, to }: Marker,
  { direction, isEmpty }: { readonly direction: IndentDirection; readonly isEmpty: boolean },
): readonly TextReplacement[] | null {
  const move = direction === 'indent' ? movedIn(state, item) : movedOut(state, item, isEmpty);
  if (!move) return null;
  const example = nestedExample(item);
  const hasTabs = example !== null && /^\s*\t/.test(state.doc.lineAt(markOf(example).from).text);
  const columns = move.column - columnOf(state, from);
  const [firstLine] = shiftedItem(state, item, columns, { hasTabs });

  const before = state.sliceDoc(from, to);
  const after = move.marker ?? before.replace(/^\d+/, String(move.number));
  const wider = after.length - before.length;
  return [
    ...(firstLine ? [firstLine] : []),
    ...(after === before ? [] : [{ from, to, insert: after }]),
    ...shiftedItem(state, item, columns + wider, { hasTabs, isFirstLineKept: true }),
    ...move.others,
  ];
}

/** In code and data what looks like an item is a line of its own. */
function lineChange({ from, text }: Line, direction: IndentDirection): TextReplacement | null {
  const blanks = /^([ \t]*)(?:[-*+]|\d+\.)(?:\s|$)/.exec(text)?.[1];
  if (blanks === undefined) return null;
  const columns = countColumn(blanks, TAB_WIDTH) + (direction === 'indent' ? STEP : -STEP);
  const insert = ' '.repeat(Math.max(0, columns));
  return insert === blanks ? null : { from, to: from + blanks.length, insert };
}

/**
 * Moves the list item at the cursor; false when there is none, or none to move out. An item that is
 * nested as deep as it can be takes the key too, or the next Tab would leave the editor.
 */
export function moveItem(direction: IndentDirection): StateCommand {
  return ({ state, dispatch }) => {
    const { main } = state.selection;
    if (state.readOnly || !main.empty) return false;
    const { line, markers, wordsFrom, isLiteral } = whatStandsAt(state, main.head);
    const [item, ...others] = markers.filter(({ block }) => isItem(block));
    if (others.length > 0 || (!item && !isLiteral)) return false;
    const isEmpty = wordsFrom === line.to;
    const changes = item
      ? moveChanges(state, item, { direction, isEmpty })
      : lineChange(line, direction);
    if (!changes) return item !== undefined && direction === 'indent';
    dispatch(state.update({ changes, scrollIntoView: true, userEvent: 'input.indent' }));
    return true;
  };
}
