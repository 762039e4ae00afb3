import { EditorState, type Extension, type Text } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { closestElement } from '../closest-element.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';

/** A letter of a script that parts its words by blanks. */
const LETTER =
  /(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}])[\p{L}\p{M}\p{N}]/u;

/** The characters on both sides of a place; none beyond the ends of a text. */
const sidesOf = (doc: Text, place: number): readonly [string, string] => [
  doc.sliceString(Math.max(0, place - 1), place),
  doc.sliceString(place, place + 1),
];

const isWithinWord = (doc: Text, place: number): boolean =>
  sidesOf(doc, place).every((side) => LETTER.test(side));

/** Whether a word begins right behind another one, or behind the end of a sentence. */
function isGlued(doc: Text, place: number): boolean {
  const [before, behind] = sidesOf(doc, place);
  return /[.,;:!?)]/.test(before) ? LETTER.test(behind) : isWithinWord(doc, place);
}

/** The blank that nothing needs where words have gone. */
function blankLeft(doc: Text, place: number): TextReplacement[] {
  const [before, behind] = sidesOf(doc, place);
  if (behind === ' ' && /^\s?$/.test(before)) return [{ from: place, to: place + 1, insert: '' }];
  const isLast = before === ' ' && /^[\s.,;:!?)]?$/.test(behind);
  return isLast ? [{ from: place - 1, to: place, insert: '' }] : [];
}

/** The blank between two words goes with them. */
const blanksGoAlong = EditorState.transactionFilter.of((transaction) => {
  const { startState, newDoc, changes } = transaction;
  const isDropped = ['move.drop', 'input.drop'].some((event) => transaction.isUserEvent(event));
  const edges = isDropped ? replacementsOf(changes).flatMap(({ from, to }) => [from, to]) : [];
  // Who drags letters out of a word, or into one, means these alone.
  if (edges.length === 0 || edges.some((edge) => isWithinWord(startState.doc, edge))) {
    return transaction;
  }
  const blanks: TextReplacement[] = [];
  changes.iterChanges((_from, _to, start, end) => {
    if (start === end) blanks.push(...blankLeft(newDoc, start));
    else {
      const glued = [start, end].filter((edge) => isGlued(newDoc, edge));
      blanks.push(...glued.map((edge) => ({ from: edge, to: edge, insert: ' ' })));
    }
  });
  return blanks.length === 0 ? transaction : [transaction, { changes: blanks, sequential: true }];
});

/** Browsers drop nothing on the number or the box before an item, where people drag another one to. */
const markersTakeDrops = EditorView.domEventHandlers({
  dragover(event) {
    const marker = closestElement(event.target, '.cm-line [contenteditable="false"]');
    if (marker && event.dataTransfer?.types.includes('text/plain')) event.preventDefault();
  },
});

/** Words that are dragged to another place are words there, too. */
export const draggedWordsStandApart: Extension = [blanksGoAlong, markersTakeDrops];
