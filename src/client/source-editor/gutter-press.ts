import type { EditorView } from '@codemirror/view';
import { closestElement } from './closest-element.js';

/** The line beside which the gutter was pressed; null for a press elsewhere. */
export function lineNumberFromGutterEvent(event: MouseEvent, view: EditorView): number | null {
  if (!closestElement(event.target, '.cm-gutters')) return null;
  const number = closestElement(event.target, '.cm-lineNumbers .cm-gutterElement')?.textContent;
  if (number && /^\d+$/.test(number.trim())) return Number(number);
  const x = view.contentDOM.getBoundingClientRect().left + 4;
  const position = view.posAtCoords({ x, y: event.clientY });
  return position === null ? null : view.state.doc.lineAt(position).number;
}
