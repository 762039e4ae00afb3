import { createElement } from '../../../../public/create-element.js';
import { isForInputMethod } from '../../../../public/input-method.js';
import type { LostRow } from './lost-row.js';
import type { CellPosition } from './source.js';

/** The text field that stands in a cell while the cell's source is edited. */
export interface CellField extends CellPosition {
  readonly input: HTMLTextAreaElement;
  readonly cell: HTMLElement;
  /** What the cell showed before. */
  readonly rendered: readonly Node[];
  /** The cell's source when the field was opened. */
  readonly source: string;
  /** Set once somebody else deleted the row. */
  readonly lostRow?: LostRow;
  /** What was put back of a lost row, for the words that are being typed into it. */
  readonly returnedRow?: string;
}

interface CellFieldHandlers {
  readonly commit: (options?: { readonly move?: number }) => void;
  readonly cancel: () => void;
  readonly undo: () => void;
  readonly leave: () => void;
}

/** Does for Safari before 26.2 what `field-sizing` does elsewhere. */
function fitToText(input: HTMLTextAreaElement): void {
  if (CSS.supports('field-sizing', 'content')) return;
  input.style.blockSize = 'auto';
  input.style.blockSize = `${input.scrollHeight}px`;
}

const isUndo = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyboardEvent): boolean =>
  (ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === 'z';

/** Writes at the cursor of the field that has the focus, as a step of its own for undo. */
export function typeText(text: string): boolean {
  return document.execCommand('insertText', false, text);
}

export function createCellInput(
  source: string,
  label: string,
  { commit, cancel, undo, leave }: CellFieldHandlers,
): HTMLTextAreaElement {
  // One line of source, which wraps as the cell does.
  const attributes = { rows: 1, 'aria-label': label, autocomplete: 'off', spellcheck: 'false' };
  const input = createElement('textarea', 'cm-live-table-cell-editor', attributes, [source]);
  for (const type of ['pointerdown', 'mousedown', 'click']) {
    input.addEventListener(type, (event) => event.stopPropagation());
  }
  input.addEventListener('keydown', (event) => {
    if (isUndo(event) && input.value === input.defaultValue) {
      event.stopPropagation();
      event.preventDefault();
      undo();
      return;
    }
    // Shortcuts are for the page.
    if (event.ctrlKey || event.metaKey || event.altKey) return;
    event.stopPropagation();
    // Until an input method is done, its keys are its own.
    if (isForInputMethod(event)) return;
    if (event.key === 'Escape') cancel();
    else if (event.key === 'Enter' && event.shiftKey) typeText('<br>');
    else if (event.key === 'Enter') commit();
    else if (event.key === 'Tab') commit({ move: event.shiftKey ? -1 : 1 });
    else return;
    event.preventDefault();
  });
  input.addEventListener('input', () => fitToText(input));
  // A change of the document can take the field out of the page, and nothing may change it meanwhile.
  input.addEventListener('blur', () => queueMicrotask(leave));
  return input;
}

/** Puts the field into a cell, which keeps its height: the lines below must not jump. */
export function placeCellInput(
  cell: HTMLElement,
  input: HTMLTextAreaElement,
  caret: readonly [from: number, to: number] = [input.value.length, input.value.length],
): readonly Node[] {
  const rendered = Array.from(cell.childNodes);
  cell.style.blockSize = `${cell.offsetHeight}px`;
  cell.classList.add('is-editing');
  cell.replaceChildren(input);
  fitToText(input);
  input.focus({ preventScroll: true });
  input.setSelectionRange(...caret);
  return rendered;
}

export function showRenderedCell({ cell, rendered }: CellField): void {
  cell.style.removeProperty('block-size');
  cell.classList.remove('is-editing');
  cell.replaceChildren(...rendered);
}
