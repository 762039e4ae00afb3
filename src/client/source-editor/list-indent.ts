import type { EditorView } from '@codemirror/view';
import type { TextReplacement } from './editing-aids.js';

export type IndentDirection = 'indent' | 'outdent';

const LIST_ITEM = /^(\s*)((?:[-*+]|\d+\.)(?:\s+|$))/;
const TAB_WIDTH = 4;

/** How far an item moves that has no other one to go by. */
const STEP = 2;
/** From here on a line that belongs to no item is code. */
const CODE_INDENT = 4;

interface ListItem {
  /** Columns before the marker. */
  readonly indent: number;
  /** The column where the item's own text begins; items that begin there are nested in it. */
  readonly textColumn: number;
}

function columnsOf(text: string): number {
  let columns = 0;
  for (const character of text) {
    columns += character === '\t' ? TAB_WIDTH - (columns % TAB_WIDTH) : 1;
  }
  return columns;
}

function listItemOf(text: string): ListItem | null {
  const match = LIST_ITEM.exec(text);
  if (!match) return null;
  const [, space = '', marker = ''] = match;
  const gap = marker.length - marker.trimEnd().length;
  const isGapText = gap === 0 || gap > CODE_INDENT;
  const indent = columnsOf(space);
  return { indent, textColumn: indent + marker.trimEnd().length + (isGapText ? 1 : gap) };
}

/** The items of the list that a line belongs to, from the nearest one upwards. */
function* itemsAbove(linesAbove: Iterable<string>): Generator<ListItem> {
  let isAfterText = false;
  for (const text of linesAbove) {
    const item = listItemOf(text);
    if (item) yield item;
    // Text at the margin still belongs to the item right above it.
    if (isAfterText && !item && text.trim() === '') return;
    isAfterText = !item && /^\S/.test(text);
  }
}

function indentAfter(item: ListItem, direction: IndentDirection, linesAbove: Iterable<string>) {
  const { indent } = item;
  for (const above of itemsAbove(linesAbove)) {
    if (direction === 'indent' && above.indent <= indent) return Math.max(indent, above.textColumn);
    if (direction === 'outdent' && above.indent < indent) return above.indent;
  }
  if (direction === 'outdent') return Math.max(0, indent - STEP);
  return indent + STEP < CODE_INDENT ? indent + STEP : indent;
}

/**
 * Moves a list item into the one above it, or out of the one around it. The lines above are read from
 * the nearest one upwards. Null for a line that is no list item or cannot move.
 */
export function listItemIndentChange(
  text: string,
  direction: IndentDirection,
  linesAbove: Iterable<string> = [],
): TextReplacement | null {
  const item = listItemOf(text);
  if (!item) return null;
  const indent = indentAfter(item, direction, linesAbove);
  if (indent === item.indent) return null;
  const space = /^\s*/.exec(text)?.[0] ?? '';
  return { from: 0, to: space.length, insert: ' '.repeat(indent) };
}

/**
 * Moves the list item at the cursor; false when there is none, or none to move out. An item that is
 * nested as deep as it can be takes the key too, or the next Tab would leave the editor.
 */
export function adjustCurrentListItemIndent(view: EditorView, direction: IndentDirection): boolean {
  const { doc, selection, readOnly } = view.state;
  if (readOnly || !selection.main.empty) return false;
  const line = doc.lineAt(selection.main.head);
  function* linesAbove() {
    for (let number = line.number - 1; number > 0; number -= 1) yield doc.line(number).text;
  }
  const change = listItemIndentChange(line.text, direction, linesAbove());
  if (!change) return direction === 'indent' && listItemOf(line.text) !== null;
  const { from, to, insert } = change;
  view.dispatch({
    changes: { from: line.from + from, to: line.from + to, insert },
    scrollIntoView: true,
    userEvent: 'input.indent',
  });
  return true;
}
