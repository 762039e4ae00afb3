import { EditorState } from '@codemirror/state';
import { changesWords } from '../key-owner.js';
import type { TextReplacement } from '../text-changes.js';
import { textEndBefore, textStartBehind, withBlanks } from '../text-structure.js';
import { haveSameMarks, type MarkedWords, markedWordsAt, marksOf } from './marked-words.js';

/** Whether a change is about marks themselves, as writers make them where they show. */
function isAboutMarks({ from, to }: TextReplacement, touched: readonly MarkedWords[]): boolean {
  const marks = touched.flatMap((words) => [
    { from: words.from, to: words.wordsFrom },
    { from: words.wordsTo, to: words.to },
  ]);
  if (marks.some((mark) => [from, to].some((end) => mark.from < end && end < mark.to))) return true;
  let end = from;
  while (end < to && marks.some((mark) => mark.from <= end && end < mark.to)) end += 1;
  return from < to && end === to;
}

/** A change with the marks that nothing needs after it: "**a** b **c**" without " b " is "**ac**". */
function withMarksBetween(state: EditorState, change: TextReplacement): TextReplacement {
  const { from, to, insert } = change;
  const isWritten = insert.trim() !== '';
  const before = markedWordsAt(state, from).filter(
    (words) => words.wordsFrom <= from && !(isWritten && words.to === from),
  );
  const behind = markedWordsAt(state, to).filter(({ wordsTo }) => to <= wordsTo);
  for (const one of before) {
    const other = behind.find(
      (words) => (one.to === from || words.from === to) && haveSameMarks(state, one, words),
    );
    if (!other) continue;
    return withMarksBetween(state, {
      from: one.to === from ? one.wordsTo : from,
      to: other.from === to ? other.wordsFrom : to,
      insert,
    });
  }
  return change;
}

/** The marked words around a change, from the inside out, that do not stay what they are with it. */
function partedWords(
  state: EditorState,
  { from, to, insert }: TextReplacement,
  isSelected: boolean,
): { readonly before: readonly MarkedWords[]; readonly behind: readonly MarkedWords[] } {
  const wordsAround = (position: number) =>
    markedWordsAt(state, position).filter(
      ({ wordsFrom, wordsTo }) => wordsFrom <= position && position <= wordsTo,
    );
  const [before, behind] = [wordsAround(from), wordsAround(to)];
  const staysMarked = (one: MarkedWords, other: MarkedWords) => {
    if (insert.includes('\n') || !haveSameMarks(state, one, other)) return false;
    if (insert !== '') return true;
    const words = state.sliceDoc(one.wordsFrom, from) + state.sliceDoc(to, other.wordsTo);
    // Who empties a link by hand may write another text for its address.
    if (/^[\s*_~`]*$/.test(words)) return one.isLink && !isSelected;
    return !isSelected || words === words.trim();
  };
  for (;;) {
    const [one, other] = [before.at(-1), behind.at(-1)];
    if (!one || !other || !staysMarked(one, other)) return { before, behind };
    before.pop();
    behind.pop();
  }
}

/**
 * What a change needs besides, so that no mark loses its other one: words that it parts are marked on both
 * sides, and where it leaves none, or joins them, the marks go. Counted in the text after the change.
 */
function missingMarks(
  state: EditorState,
  change: TextReplacement,
  { isSelected }: { readonly isSelected: boolean },
): readonly TextReplacement[] {
  const { from, to } = change;
  if (
    isAboutMarks(
      change,
      [from, to].flatMap((end) => markedWordsAt(state, end)),
    )
  )
    return [];
  // A blank before a line break that goes is not between the words, but one of them.
  const isJoining = change.insert === '' && to > state.doc.lineAt(from).to;
  const start = isJoining ? withBlanks(state, change).from : from;
  const insert = state.sliceDoc(start, from) + change.insert;
  const isBreak = insert.includes('\n');
  const whole = isBreak ? change : withMarksBetween(state, { from: start, to, insert });
  const { before, behind } = partedWords(state, whole, isSelected);

  let { from: left, to: right } = whole;
  let [closing, opening] = ['', ''];
  for (const words of before) {
    if (textEndBefore(state, left) <= words.wordsFrom) left = words.from;
    else closing += marksOf(state, words).closing;
  }
  for (const words of behind) {
    if (textStartBehind(state, right) >= words.wordsTo) right = words.to;
    else opening = marksOf(state, words).opening + opening;
  }

  const end = start + insert.length;
  const isWord = !isBreak && insert.trim() !== '';
  // Beside blanks and line breaks marks mean nothing.
  const closingAt = isWord ? start + insert.trimEnd().length : textEndBefore(state, left);
  const openingAt = end - to + (opening === '' ? right : textStartBehind(state, right));
  return [
    { from: left, to: start, insert: '' },
    { from: closingAt, to: closingAt, insert: closing },
    { from: end, to: end + right - to, insert: '' },
    { from: openingAt, to: openingAt, insert: opening },
  ].filter((mark) => mark.from < mark.to || mark.insert !== '');
}

/** Bold words, links and code keep both their marks, whatever is written or deleted across them. */
export const marksStayWhole = EditorState.transactionFilter.of((transaction) => {
  const { startState, changes } = transaction;
  const isComposed = transaction.isUserEvent('input.type.compose');
  if (!changesWords(transaction) || isComposed) return transaction;
  const isSelected = !startState.selection.main.empty;
  const missing: TextReplacement[] = [];
  changes.iterChanges((from, to, fromAfter, _toAfter, inserted) => {
    if (from === to && inserted.lines === 1) return;
    const change = { from, to, insert: inserted.toString() };
    const moved = fromAfter - from;
    for (const mark of missingMarks(startState, change, { isSelected })) {
      missing.push({ ...mark, from: mark.from + moved, to: mark.to + moved });
    }
  });
  return missing.length === 0 ? transaction : [transaction, { changes: missing, sequential: true }];
});
