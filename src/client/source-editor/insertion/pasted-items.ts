import { EditorState, type TransactionSpec } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import { publishedLines } from '../../../content/markdown/published-lines.js';
import { insertedBlock } from '../blocks/block-insertion.js';
import { inSteps } from '../edit-steps.js';
import { counted, markerLike, placed } from '../items/item-steps.js';
import {
  isLoose,
  itemsFrom,
  markerOf,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
} from '../items/list-items.js';
import { markdownSyntax } from '../markdown-syntax.js';
import type { TextReplacement } from '../text-changes.js';
import { isItem, whatStandsAt } from '../text-structure.js';

const BOX = /\[.\]/;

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

/** A list with other markers, as it has to be written behind a margin. */
function rewritten(
  { state, items }: List,
  margin: string,
  markerFor: (own: string, index: number) => string,
): string {
  const markers = items.map((item, index) => markerFor(markerOf(state, item), index));
  const { changes } = inSteps(state, [placed(items, 0, markers)]);
  const [first = '', ...others] = changes.apply(state.doc).toString().split('\n');
  const lines = others.map((line) => (line === '' ? margin.trimEnd() : margin + line));
  return [first, ...lines].join('\n');
}

interface PastedItems extends TransactionSpec {
  /** Behind their last words. */
  readonly selection: { readonly anchor: number };
}

/** Items that are pasted into an empty one take its place, and else they come above or below it. */
export function pastedItems(
  state: EditorState,
  { from, insert }: TextReplacement,
): PastedItems | null {
  const { line, markers, containers, wordsFrom, isLiteral } = whatStandsAt(state, from);
  const list = isLiteral ? null : listOf(insert);
  // Between the texts of an item they belong to that.
  if (!list || (line.text === '' && containers.length > 0)) return null;
  const own = markers.findLast(({ block }) => isItem(block))?.block;
  const isReplaced = own !== undefined && wordsFrom === line.to;
  const item = own ?? containers.at(-1);
  if (!item || !isItem(item)) {
    const isBlock = from > wordsFrom && list.items.length > 1;
    return isBlock ? insertedBlock(state, from, list.state.doc.toString()) : null;
  }

  // Above it they would be far from a cursor in its further lines.
  const isBelow = !isReplaced && (!own || from > wordsFrom);
  const number = numberOf(state, item);
  const step = numberAfter(state, item) - number;
  const first = isBelow ? number + step : number;
  const last = first + (list.items.length - 1) * step;

  const start = markOf(item).from;
  const margin = state.sliceDoc(state.doc.lineAt(start).from, start).replace(/[^\s>]/g, ' ');
  const marker = markerOf(state, item);
  const written = rewritten(list, margin, (before, index) => {
    const box = BOX.test(marker) && !BOX.test(before) ? '[ ] ' : '';
    return markerLike(before + box, marker, first + index * step);
  });
  const lineBreak = `${isLoose(state, item) ? `\n${margin.trimEnd()}` : ''}\n${margin}`;
  const [place, before, behind] = isBelow
    ? [item.to, lineBreak, '']
    : [start, '', isReplaced ? '' : lineBreak];
  const change = {
    from: place,
    to: isReplaced ? line.to : place,
    insert: before + written + behind,
  };
  return {
    ...inSteps(state, [
      () => ({ changes: change }),
      isBelow || isReplaced
        ? counted(neighbourOf(item, 'nextSibling'), number, last)
        : counted(item, number - 1, last + step - 1),
    ]),
    selection: { anchor: place + before.length + written.length },
  };
}

/** Items below words: these join the words before the cursor, and the last item those behind it. */
export function pastedWordsAndItems(
  state: EditorState,
  { from, insert: text }: TextReplacement,
): PastedItems | null {
  // What was copied from the end of a line on begins with its line break.
  const insert = text.replace(/^\n+/, '\n');
  const end = insert.indexOf('\n');
  const isItemBelow = /^.*\n[ \t]*(?:[-*+]|\d+[.)])\s/.test(insert);
  if (!isItemBelow || (end > 0 && publishedLines(insert).blocks[0] !== 'paragraph')) return null;
  const { to } = state.doc.lineAt(from);
  const words = { from, to, insert: insert.slice(0, end) };
  const joined = state.update({ changes: words, filter: false });
  const place = from + end;
  const items = pastedItems(joined.state, {
    from: place,
    to: place,
    insert: insert.slice(end + 1),
  });
  if (!items) return null;
  const { anchor } = items.selection;
  return {
    ...inSteps(state, [
      () => ({ changes: words }),
      () => items,
      () => ({ changes: { from: anchor, insert: state.sliceDoc(from, to) } }),
    ]),
    selection: { anchor },
  };
}
