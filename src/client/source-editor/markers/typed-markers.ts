import { EditorState, type Line } from '@codemirror/state';
import { inSteps } from '../edit-steps.js';
import { counted } from '../items/item-steps.js';
import { markerAt, neighbourOf, numberOf } from '../items/list-items.js';
import { marginOf } from '../margins.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { isItem, whatStandsAt } from '../text-structure.js';

/** An empty item, its own box, and another marker or box that was typed behind them. */
const TWO_MARKERS =
  /(?<own>(?:[-*+]|\d+[.)])[ \t]+)(?<box>\[.\][ \t]+)?(?<typed>[-*+]|\d+[.)]|\[[ x]\])$/i;

/** How many quotes a line stands in. */
const quotesOf = (text: string): number => marginOf(text).split('>').length - 1;

/** Whether a quote's own marks were typed once more, behind those that go on with it. */
function isQuotedAgain({ doc }: EditorState, { number, text }: Line): boolean {
  if (number === 1 || !/^[\s>]*>\s*>$/.test(text)) return false;
  return quotesOf(text) === quotesOf(doc.line(number - 1).text) + 1;
}

const BOX_START = /^[\s>]*(?:[-*+]|\d+[.)])[ \t]+\[(?=[ x]\])/i;

/** A task's box holds one character: the one that is typed into it takes the place of the other. */
function tickedBox(state: EditorState, { from, insert }: TextReplacement): TextReplacement | null {
  const line = state.doc.lineAt(from);
  const start = BOX_START.exec(line.text)?.[0];
  const place = line.from + (start?.length ?? 0);
  const isInBox = start !== undefined && (from === place || from === place + 1);
  if (!isInBox || !/^[ x]$/i.test(insert) || whatStandsAt(state, from).isLiteral) return null;
  return { from: place, to: place + 1, insert };
}

/** An empty heading, and the marks of another one that were typed behind its own. */
const TWO_HEADINGS = /^([\s>]*)#{1,6}[ \t]+(#{1,6})$/;

const isNumber = (marker: string): boolean => /^\d/.test(marker);

/** A marker that is typed into an empty item says of which kind that is. */
export const typedMarkersReplace = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  if (!transaction.isUserEvent('input.type')) return transaction;
  const [edit, ...others] = replacementsOf(changes);
  if (!edit || edit.from < edit.to || others.length > 0) return transaction;
  const ticked = tickedBox(state, edit);
  if (ticked) {
    return { changes: ticked, selection: { anchor: ticked.to }, userEvent: 'input.type' };
  }
  if (edit.insert !== ' ') return transaction;
  const line = state.doc.lineAt(edit.from);
  const { from: start, to: end } = line;
  if (edit.from < end) return transaction;
  const userEvent = 'input.type';
  if (isQuotedAgain(state, line)) return { changes: { from: end - 1, to: end }, userEvent };
  const heading = TWO_HEADINGS.exec(line.text);
  if (heading && !whatStandsAt(state, start).isLiteral) {
    const [, margin = '', marks = ''] = heading;
    return {
      changes: { from: start + margin.length, to: end, insert: `${marks} ` },
      selection: { anchor: start + margin.length + marks.length + 1 },
      userEvent,
    };
  }
  const match = TWO_MARKERS.exec(line.text);
  if (!match?.groups) return transaction;
  const { own = '', box, typed = '' } = match.groups;
  const from = start + match.index;
  const item = markerAt(state, from);
  if (!item || !isItem(item.block)) return transaction;

  const isBox = typed.startsWith('[');
  if (isBox && !box) return transaction;
  // Whoever writes all markers by hand means those that are there.
  if (isBox || isNumber(own) === isNumber(typed)) {
    return { changes: { from: end - typed.length, to: end }, userEvent };
  }
  const number = numberOf(state, item.block);
  const next = neighbourOf(item.block, 'nextSibling');
  return {
    ...inSteps(state, [
      counted(next, number, number - 1),
      () => ({ changes: { from, to: end, insert: `${typed} ` } }),
    ]),
    selection: { anchor: from + typed.length + 1 },
    userEvent,
  };
});
