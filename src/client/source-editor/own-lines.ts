import { EditorState, type Extension, type Line, Prec, StateField } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { replacementsOf, type TextReplacement } from './editing-aids.js';
import { areKeysForText, changesWords, isWritingKey } from './key-owner.js';
import { blockEndingAt, previewsAt, sectionAt } from './live-previews.js';
import {
  gapsOfNew,
  isSameWithoutGaps,
  type Neighbours,
  neighboursOf,
  publishedWith,
} from './neighbours.js';

/** What such a line says is open before its first word: it may become an item, a rule or a fence. */
const UNDECIDED = /^[\s>|<*+#\d.)=_`~![\]-]*$/;

/** At its end such a line is what it looks like. */
const RULE_OR_NUMBER = /^[\s>]*(?:\d+|([-*_])\1{2,})\s*$/;

/** What a word in the same line would break. */
const WORDLESS = /(?:hr|fence|front_matter|image|mdx_lite_component|html)$/;

/** What changes above and below a text that is put between the two. */
interface Room {
  readonly above: TextReplacement;
  readonly below: TextReplacement;
}

const insertion = (place: number, insert: string): TextReplacement => ({
  from: place,
  to: place,
  insert,
});

/** Whether the cursor came to its place, and is not there from writing. */
const isCursorNew = StateField.define<boolean>({
  create: () => true,
  update: (isNew, { docChanged, selection, startState, newDoc }) =>
    docChanged ? newDoc.lines !== startState.doc.lines : isNew || selection !== undefined,
});

/** The marks of the quotes that a line stands in, and the blanks before its words. */
function marginOf({ text }: Line): string {
  return /^[\s>]*/.exec(text)?.[0] ?? '';
}

/** Whether a text at the edge of a line would break the block that stands there. */
function breaksBlock(state: EditorState, line: Line, written: string, isBehind: boolean): boolean {
  const { number, text, from, to } = line;
  // At the edge of a document the cursor may stand at a table that only its preview shows.
  if (previewsAt(state, from).some(({ type }) => type === 'table')) return true;
  const section = sectionAt(state, number);
  // A tag is edited as a text, and there may be words beside an image.
  const isTag =
    section?.type === 'mdx' && number !== (isBehind ? section.endLine : section.startLine);
  if (isTag || (section?.type === 'image' && to < state.doc.length)) return false;
  const neighbours = neighboursOf(state, number);
  const before = publishedWith(neighbours, [text]).blocks;
  const after = publishedWith(neighbours, written.split('\n')).blocks;
  return WORDLESS.test(before[neighbours.above.length] ?? '') && !isSameWithoutGaps(before, after);
}

/** A line below a block, or above it. Nothing can stand before the frontmatter. */
function lineBesideBlock(state: EditorState, line: Line, isBehind: boolean): Room {
  const { doc } = state;
  const margin = marginOf(line);
  const gap = `${margin.trimEnd()}\n`;
  const section = sectionAt(state, line.number);
  const isFirst = section?.type === 'frontmatter' && section.startLine === line.number;
  const end = isFirst && blockEndingAt(state, section.endLine) ? doc.line(section.endLine) : line;
  if (isBehind || end !== line) {
    const isTextBelow = end.to < doc.length && doc.line(end.number + 1).text.trim() !== '';
    return {
      above: insertion(end.to, `\n${gap}${margin}`),
      below: insertion(end.to, isTextBelow ? `\n${margin.trimEnd()}` : ''),
    };
  }
  const { above, below } = neighboursOf(state, line.number);
  const [, isGapBelow] = gapsOfNew({ above, below: [line.text, ...below] }, [`${margin}a`]);
  return {
    above: insertion(line.from, margin),
    below: insertion(line.from, `\n${isGapBelow ? gap : ''}`),
  };
}

/** Whether a line goes on a table that is just being written: its rows look alike. */
function isNextRow({ above, below }: Neighbours, text: string): boolean {
  const { blocks } = publishedWith({ above, below }, [text]);
  const hasBorder = above.at(-1)?.startsWith('|') ?? false;
  return /table/.test(blocks[above.length] ?? '') && text.startsWith('|') === hasBorder;
}

/** What a text needs around it to be published as what it is, and the lines beside it too. */
function roomFor(state: EditorState, head: number, text: string, isNew: boolean): Room | null {
  const line = state.doc.lineAt(head);
  const { number, from, to } = line;
  const written = line.text.slice(0, head - from) + text + line.text.slice(head - from);
  const isBehind = head === to;
  const isAtEdge = from < to && (isBehind || head === from);
  if (isNew && isAtEdge && breaksBlock(state, line, written, isBehind)) {
    return lineBesideBlock(state, line, isBehind);
  }

  const isBelowPreview = number > 1 && previewsAt(state, from - 1).length > 0;
  const isOver = text === '\n';
  const isBegun = isBelowPreview ? line.text.trim() === '' : isOver || !UNDECIDED.test(written);
  const isCode = sectionAt(state, number) !== undefined || /^(?: {4}|\t)/.test(written);
  if (!UNDECIDED.test(line.text) || !isBegun || isCode) return null;
  const neighbours = neighboursOf(state, number);
  if (!isBelowPreview && isNextRow(neighbours, written)) return null;
  const [isGapAbove, isGapBelow] = gapsOfNew(neighbours, written.split('\n'));
  const gap = marginOf(line).trimEnd();
  if (!isGapAbove && !isGapBelow) return null;
  const before = line.text.slice(0, head - from);
  return {
    // All of it changes, so that it is undone together with the text.
    above: { from, to: head, insert: `${isGapAbove ? `${gap}\n` : ''}${before}` },
    below: insertion(to, isGapBelow ? `\n${gap}` : ''),
  };
}

/** The text that a key is about to write in a line; null for other keys. */
function textOf(event: KeyboardEvent, { doc, selection }: EditorState): string | null {
  const { head } = selection.main;
  const { text, to } = doc.lineAt(head);
  if (event.key === 'Enter') return head === to && RULE_OR_NUMBER.test(text) ? '\n' : null;
  // With Ctrl it makes a comment.
  if (event.key === '/') return '/';
  if (!isWritingKey(event)) return null;
  return event.key.length === 1 ? event.key : 'a';
}

/** Browsers type nothing where there is no line, so it has to be there before the text is. */
const linesAreMade = Prec.high(
  EditorView.domEventHandlers({
    keydown(event, view) {
      const { main, ranges } = view.state.selection;
      const text = textOf(event, view.state);
      if (text === null || view.state.readOnly || ranges.length > 1 || !areKeysForText(view.state))
        return;
      // Nor do they type over what only a preview shows.
      if (!main.empty && previewsAt(view.state, main.from, main.to).length > 0) {
        view.dispatch(view.state.replaceSelection(''), { userEvent: 'input.type' });
      }
      const { state } = view;
      if (!state.selection.main.empty) return;
      const room = roomFor(state, state.selection.main.head, text, state.field(isCursorNew));
      if (!room) return;
      const { above, below } = room;
      view.dispatch({
        changes: [above, below],
        selection: { anchor: above.from + above.insert.length },
        userEvent: 'input.type',
        filter: false,
      });
    },
  }),
);

/** What is pasted or dropped gets the same lines. */
const linesAreAdded = EditorState.transactionFilter.of((transaction) => {
  const { startState: state } = transaction;
  const [edit, ...others] = changesWords(transaction) ? replacementsOf(transaction.changes) : [];
  if (!edit || others.length > 0 || edit.from < edit.to) return transaction;
  const isPasted = !transaction.isUserEvent('input.type');
  const room = roomFor(state, edit.from, edit.insert, isPasted || state.field(isCursorNew));
  if (!room) return transaction;
  const { above, below } = room;
  if (above.to === edit.from) return [{ changes: above }, transaction, { changes: below }];
  // The line is there: Enter adds no other one.
  const written = edit.insert.trim() === '' ? '' : edit.insert;
  return {
    changes: [above, insertion(above.to, written), below],
    selection: { anchor: above.from + above.insert.length + written.length },
    scrollIntoView: true,
    userEvent: 'input.paste',
  };
});

export const textHasOwnLines: Extension = [isCursorNew, linesAreMade, linesAreAdded];
