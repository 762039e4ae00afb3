import type { EditorState } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import type { TextRange } from '../../types/source-lines.js';
import { closestElement } from './closest-element.js';
import { textByItself } from './insertion/copied-text.js';
import { liveMarkdownLinkAtPosition } from './lines/live-lines.js';
import { previewsAt } from './previews/live-previews.js';

/**
 * The source of the picture, diagram, component or link at a place; nothing for what is none of them. A
 * block is whole lines, and stands by itself again where it is pasted.
 */
export function sourceAt(state: EditorState, place: number): TextRange {
  const [preview] = previewsAt(state, place);
  const { from, to: lineEnd, text, number } = state.doc.lineAt(preview?.from ?? place);
  if (preview && preview.type !== 'table') {
    const to = Math.min(preview.to + 1, state.doc.length);
    return { from: from + text.search(/\S/), to };
  }
  const link = preview ? null : liveMarkdownLinkAtPosition(text, place - from);
  if (link) return { from: from + link.from, to: from + link.to };
  // Behind a field's value there is room for more, unless it goes on in the next line.
  const isWhole = number === state.doc.lines || !/^\s+\S/.test(state.doc.line(number + 1).text);
  const end = isWhole ? lineEnd : from;
  return { from: end, to: end };
}

/** Copies what was pressed, where the editor would take the line with the cursor. */
export function copySource(event: ClipboardEvent, view: EditorView, range: TextRange | null): void {
  const isInField = closestElement(event.target, 'input, textarea') !== null;
  if (!range || isInField) return;
  event.preventDefault();
  event.stopPropagation();
  const { from, to } = range;
  if (from === to) return;
  event.clipboardData?.setData('text/plain', textByItself(view.state, range));
  if (event.type !== 'cut' || view.state.readOnly) return;
  // Selected, it goes as other words do, and undo leads back to it.
  view.dispatch({ selection: { anchor: from, head: to } });
  // A block leaves its line, to write there.
  const changes = { from, to: from + view.state.sliceDoc(from, to).trimEnd().length };
  view.dispatch({
    changes,
    selection: { anchor: from },
    scrollIntoView: true,
    userEvent: 'delete.cut',
  });
  view.focus();
}
