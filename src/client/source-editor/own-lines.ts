import {
  EditorState,
  type Extension,
  type Line,
  Prec,
  StateField,
  type TransactionSpec,
} from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import type { TextReplacement } from './editing-aids.js';
import { areKeysForText, isWritingKey } from './key-owner.js';
import {
  blockEndingAt,
  isFence,
  isTableLine,
  type PreviewRange,
  previewsAt,
} from './live-previews.js';
import { whatStandsAt } from './text-structure.js';

/** What a text at the margin is, or may still become, when it is no paragraph. */
const OTHER_BLOCK =
  /^(?:$|[>|<]|[-*+]\s|#{1,6}(?:\s|$)|\d{1,9}(?:$|[.)](?:\s|$))|([-+*_=])\1*\s*$|[`~]{1,2}$|`{3}|~{3})/;

/** Whether the cursor came to its place, and is not there from writing. */
const isCursorNew = StateField.define<boolean>({
  create: () => true,
  update: (isNew, { docChanged, selection }) => !docChanged && (isNew || selection !== undefined),
});

/** The line that a document lacks before or behind a table at its edge. */
export function missingLine({ from, to }: PreviewRange, isBehind: boolean): TextReplacement {
  return isBehind ? { from: to, to, insert: '\n\n' } : { from, to: from, insert: '\n' };
}

/** Whether a text that begins in the empty line below would belong to this one, where it does not stand. */
function takesTextBelow(state: EditorState, line: number, text: string, key: string): boolean {
  const { from, text: above } = state.doc.line(line);
  const isTable = previewsAt(state, from).some(({ type }) => type === 'table');
  if (isTable) return text === '';
  // Below a table that is just being written, the next row begins as the last one did.
  if (isTableLine(state, line)) {
    return text === '' && key !== '|' && key !== ' ' && above.startsWith('|');
  }
  const written = text + (key.length === 1 ? key : 'a');
  if (/^\s/.test(written) || !OTHER_BLOCK.test(text) || OTHER_BLOCK.test(written)) return false;
  if (blockEndingAt(state, line)?.type === 'image') return true;
  const { containers, isLiteral, wordsFrom } = whatStandsAt(state, from);
  return containers.length > 0 && !isLiteral && wordsFrom < from + above.length;
}

/** Whether the first words of an item or a quote would take in the text right below. */
function takesTextFromBelow(state: EditorState, { text, to }: Line): boolean {
  // Most keys go on with words that are there.
  if (/^\s*$|\p{L}/u.test(text.replace('[x]', '')) || to === state.doc.length) return false;
  const { markers, wordsFrom, containers } = whatStandsAt(state, to);
  const below = whatStandsAt(state, to + 1);
  const isParagraph =
    below.markers.length === 0 && !below.isLiteral && below.wordsFrom < below.line.to;
  const isOutside = below.containers.length < containers.length;
  return markers.length > 0 && wordsFrom === to && isParagraph && isOutside;
}

/** The line that a text needs which is about to be written, and the cursor in its place. */
function lineForText(state: EditorState, key: string): TransactionSpec | null {
  const { head } = state.selection.main;
  const table = previewsAt(state, head).find(({ type }) => type === 'table');
  if (table) {
    const changes = missingLine(table, head === table.to);
    return { changes, selection: { anchor: head === table.to ? head + 2 : head } };
  }
  const line = state.doc.lineAt(head);
  const { from, to, text, number } = line;
  if (head !== to) return null;
  // Who comes to the end of a block goes on below it. Behind an image there may be words too.
  const block = state.field(isCursorNew) ? blockEndingAt(state, number) : null;
  if (block && (block.type !== 'image' || to === state.doc.length)) {
    return { changes: { from: to, insert: '\n\n' }, selection: { anchor: to + 2 } };
  }
  if (takesTextFromBelow(state, line)) {
    return { changes: { from: to, insert: '\n' }, selection: { anchor: to } };
  }
  return number > 1 && takesTextBelow(state, number - 1, text, key)
    ? { changes: { from, insert: '\n' }, selection: { anchor: to + 1 } }
    : null;
}

/** Browsers type nothing where there is no line, so it has to be there before the text is. */
const linesAreMade = Prec.high(
  EditorView.domEventHandlers({
    keydown(event, view) {
      const { state } = view;
      if (!state.selection.main.empty || state.readOnly) return;
      // With Ctrl it makes a comment.
      const isWriting = event.key === '/' || isWritingKey(event);
      if (!isWriting || !areKeysForText(state)) return;
      const line = lineForText(state, event.key);
      if (line) view.dispatch(line, { userEvent: 'input.type' });
    },
  }),
);

/** Joined with a text, the fence of a code block is none: deleting goes to it and no further. */
const fencesStandAlone = EditorState.transactionFilter.of((transaction) => {
  const { startState: state, changes } = transaction;
  if (!transaction.isUserEvent('delete') || !state.selection.main.empty) return transaction;
  const { doc } = state;
  const fences: number[] = [];
  changes.iterChangedRanges((from, to) => {
    const [above, below] = [doc.lineAt(from), doc.lineAt(to)];
    if (above.number === below.number) return;
    const isTextBelow = to < below.to && from === above.to;
    const isTextAbove = from > above.from && to === below.from;
    if (isTextBelow && isFence(state, above.number)) fences.push(from);
    else if (isTextAbove && isFence(state, below.number)) fences.push(to);
  });
  const [anchor] = fences;
  return anchor === undefined ? transaction : { selection: { anchor }, scrollIntoView: true };
});

/** Gives a text that is begun beside a block lines of its own. */
export const textHasOwnLines: Extension = [isCursorNew, linesAreMade, fencesStandAlone];
