import { EditorState, type Extension } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { changesWords } from '../key-owner.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { markedWordsAt } from './marked-words.js';

/** The vowels of many scripts, and accents, can be characters of their own. */
const LETTER = /[\p{L}\p{M}\p{N}]/u;
const SIGNS_AT_END = /[^\p{L}\p{M}\p{N}]*$/u;

/**
 * The part of a stretch that stars can stand around. Beside a blank they mean nothing, nor do they between
 * a punctuation mark and a letter: in Chinese, where no blank stands there, most colons would cost them.
 */
export function markableWords({ doc }: EditorState, { from, to }: TextRange): TextRange {
  const text = doc.sliceString(from, to);
  const [before, behind] = [doc.sliceString(from - 1, from), doc.sliceString(to, to + 1)];
  const start = text.search(LETTER.test(before) ? LETTER : /\S/);
  const end = text.search(LETTER.test(behind) ? SIGNS_AT_END : /\s*$/);
  return start < 0 || start >= end ? { from, to } : { from: from + start, to: from + end };
}

/** Puts the stars behind some words where they mean something before a letter. */
function marksBeforeLetter(state: EditorState, position: number): TextReplacement[] {
  if (!/[*_~]/.test(state.sliceDoc(position - 1, position))) return [];
  const words = markedWordsAt(state, position).find(({ to }) => to === position);
  if (!words) return [];
  const { wordsFrom, wordsTo } = words;
  const text = state.sliceDoc(wordsFrom, wordsTo);
  const place = wordsFrom + text.search(SIGNS_AT_END);
  const isMarked = markedWordsAt(state, wordsTo).some(({ to }) => to === wordsTo);
  if (place === wordsFrom || place === wordsTo || isMarked) return [];
  return [
    { from: place, to: place, insert: state.sliceDoc(wordsTo, position) },
    { from: wordsTo, to: position, insert: '' },
  ];
}

const starsMove = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  const isComposed = transaction.isUserEvent('input.type.compose');
  if (!changesWords(transaction) || isComposed) return transaction;
  const moved = replacementsOf(changes).flatMap(({ from, to, insert }) => {
    const next = insert.charAt(0) || state.sliceDoc(to, to + 1);
    return LETTER.test(next) ? marksBeforeLetter(state, from) : [];
  });
  return moved.length === 0 ? transaction : [{ changes: moved }, transaction];
});

/** Nothing may change beside the letters of an input method, so the stars move before they come. */
const starsMoveBefore = EditorView.domEventObservers({
  compositionstart(_event, view) {
    const changes = marksBeforeLetter(view.state, view.state.selection.main.head);
    if (changes.length > 0) view.dispatch({ changes, userEvent: 'input.type' });
  },
});

export const starsStandBesideLetters: Extension = [starsMove, starsMoveBefore];
