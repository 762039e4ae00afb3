import { EditorState, type Extension, type TransactionSpec } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { SyntaxNode } from '@lezer/common';
import type { TextRange } from '../../../types/source-lines.js';
import { movesBlocks } from '../edit-steps.js';
import { marginAt } from '../margins.js';
import { replacementsOf, type TextReplacement } from '../text-changes.js';
import { isGap, type Place, treeAround, whatStandsAt, withParents } from '../text-structure.js';

/** A place in a line of code, or on one of its fences. */
interface CodePlace extends Place {
  readonly code: SyntaxNode;
  /** Behind the marks of the quotes and items around it. */
  readonly codeFrom: number;
}

function codePlace(state: EditorState, position: number): CodePlace | null {
  const place = whatStandsAt(state, position);
  const { line, wordsFrom, around } = place;
  // An item that begins with code is an item at its marker.
  const atWords = withParents(treeAround(state, line).resolveInner(wordsFrom, 1));
  const code = [...around, ...atWords].find(
    ({ name }) => name === 'FencedCode' || name === 'CodeBlock',
  );
  if (!code) return null;
  const margin = marginAt(state, line.from);
  return { ...place, code, codeFrom: Math.min(line.from + margin.length, line.to) };
}

/** Goes on in code within the same quotes and items, and as deep as before. */
export function codeBelow(state: EditorState, position: number): TransactionSpec | null {
  const place = codePlace(state, position);
  if (!place || place.containers.length === 0) return null;
  const { line, codeFrom } = place;
  const from = Math.max(codeFrom, position);
  const depth = /^\s*/.exec(state.sliceDoc(codeFrom, from))?.[0] ?? '';
  const insert = `\n${marginAt(state, line.from)}${depth}`;
  return {
    changes: { from, insert },
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}

/** The blanks before a fence that was just written, where it stands deeper than the code began. */
function blanksBeforeFence(state: EditorState): TextRange | null {
  const { head, empty } = state.selection.main;
  const place = empty ? codePlace(state, head) : null;
  const opening = place?.code.getChild('CodeMark');
  if (!place || !opening || head < place.line.to || place.line.from <= opening.from) return null;
  const fence = state.sliceDoc(opening.from, opening.to);
  const depth = opening.from - state.doc.lineAt(opening.from).from;
  const [from, to] = [place.line.from + depth, head - fence.length];
  return from < to && state.sliceDoc(from, head).trimStart() === fence ? { from, to } : null;
}

/** The fence that ends code stands where the code began, however deep the line above it was. */
export const fencesEndCode: Extension = [
  EditorState.transactionFilter.of((transaction) => {
    const isComposed = transaction.isUserEvent('input.type.compose');
    const [edit] = transaction.isUserEvent('input.type') ? replacementsOf(transaction.changes) : [];
    if (isComposed || !edit || !/[`~]$/.test(edit.insert)) return transaction;
    const blanks = blanksBeforeFence(transaction.state);
    return blanks ? [transaction, { changes: blanks, sequential: true }] : transaction;
  }),
  // Nothing may change beside an accent that is being written.
  EditorView.domEventObservers({
    compositionend({ data }, view) {
      if (!/[`~]$/.test(data)) return;
      setTimeout(() => {
        const changes = view.compositionStarted ? null : blanksBeforeFence(view.state);
        if (changes) view.dispatch({ changes, userEvent: 'input.type.compose' });
      });
    },
  }),
];

/** Whether no code is left in a block, and Backspace takes its last line or a letter of its fences. */
function isEmptied({ doc }: EditorState, { code, line }: CodePlace, position: number): boolean {
  const [opening, closing] = code.getChildren('CodeMark');
  if (!opening || !closing) return false;
  const [first, last] = [doc.lineAt(opening.to), doc.lineAt(closing.from)];
  const isAtMark = [opening, closing].some(({ from, to }) => from < position && position <= to);
  const isLastLine = line.number === first.number + 1 && line.number === last.number - 1;
  return isGap(doc.sliceString(first.to, last.from)) && (isAtMark || isLastLine);
}

/**
 * What Backspace takes in code beside letters: all of an empty block, as half of one would make code of
 * all below, and between two lines the marks of their quotes and items.
 */
export function codeBefore(state: EditorState, position: number): TransactionSpec | null {
  const place = codePlace(state, position);
  if (!place) return null;
  const { code, line, containers, codeFrom } = place;
  if (isEmptied(state, place, position)) {
    const annotations = movesBlocks.of(true);
    return { changes: { from: code.from, to: code.to }, scrollIntoView: true, annotations };
  }
  if (containers.length === 0 || position !== codeFrom || code.from >= line.from) return null;
  const above = state.doc.line(line.number - 1);
  const marks = code.getChildren('CodeMark');
  const isAtFence = marks.some(({ from }) => from >= above.from && from <= line.to);
  // Words would break the fence that they come beside.
  if (isAtFence && !isGap(above.text) && !isGap(line.text)) return {};
  return { changes: { from: above.to, to: position }, scrollIntoView: true };
}

/** The fences of the code that a place stands in. */
export function fencesAround(state: EditorState, position: number) {
  const code = whatStandsAt(state, position).around.find(({ name }) => name === 'FencedCode');
  const [opening, closing] = code?.getChildren('CodeMark') ?? [];
  return { opening, closing };
}

/** What makes the fences around a place longer than those in a text that is put there. */
export function longerFences(
  state: EditorState,
  position: number,
  text: string,
): readonly TextReplacement[] {
  const { opening, closing } = fencesAround(state, position);
  if (!opening || !closing || position < opening.to || position >= closing.from) return [];
  const fence = state.sliceDoc(opening.from, opening.to);
  const inner = Array.from(text.matchAll(/^[\s>]*(`{3,}|~{3,})\s*$/gm), ([, own = '']) => own);
  const missing = inner
    .filter((own) => own.startsWith(fence.slice(0, 1)))
    .map((own) => own.length + 1 - fence.length);
  const insert = fence.slice(0, 1).repeat(Math.max(0, ...missing));
  return insert === '' ? [] : [opening, closing].map(({ to }) => ({ from: to, to, insert }));
}
