import type { DocumentPayload } from '../../../src/types/documents.js';
import { linesInNewerText } from '../core/current-document.js';
import { elements, previewPane } from '../core/elements.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from './focus.js';
import { showLineNumbers } from './gradual-layout.js';
import { type GutterButton, gutterButtons } from './gutter.js';
import { showLine } from './place.js';

const SELECTION_TOP_OFFSET = 24;
const POPOVER_DISTANCE = 8;

const { documentContent, selectionPopover } = elements;

/** The numbers of rows, items and lines of code get their places with their block. */
const selectedBlock = new ResizeObserver(scheduleSelectionPopoverPosition);

export function setSelectedLines(lines: readonly number[]): void {
  state.selectedLines = new Set(lines);
  state.selectionAnchor = lines.at(-1) ?? null;
}

/**
 * Lets the selected lines go with their text when others come or go above them; answers whether they
 * have other numbers now.
 */
export function moveSelectedLines(before: DocumentPayload, after: DocumentPayload): boolean {
  if (state.selectedLines.size === 0) return false;
  const lines = linesInNewerText(state.selectedLines, before, after);
  if (lines.join() === [...state.selectedLines].join()) return false;
  setSelectedLines(lines);
  return true;
}

/** How much of a button's lines is selected; a button may stand for several. */
function selectedShare({ start, end }: GutterButton): number {
  let count = 0;
  for (let line = start; line <= end; line += 1) if (state.selectedLines.has(line)) count += 1;
  return count / (end - start + 1);
}

function markSelectedLines(): void {
  for (const button of state.selectedLineButtons) button.classList.remove('is-selected');
  const lines = [...state.selectedLines].sort((one, other) => one - other);
  const [first, last] = [lines[0], lines.at(-1)];
  if (first !== undefined && last !== undefined) showLineNumbers(first, last);
  const touched = first === undefined ? [] : gutterButtons(documentContent).filter(selectedShare);
  for (const button of touched) {
    button.element.classList.toggle('is-selected', selectedShare(button) === 1);
  }
  state.selectedLineButtons = touched.map(({ element }) => element);
  const button = state.selectedLineButtons.at(-1);
  state.tabStart = button ?? state.tabStart;
  selectedBlock.disconnect();
  const block = button?.closest('.source-block');
  if (block) selectedBlock.observe(block);
}

/** The keys go back to the document. */
function hideSelectionPopover(): void {
  const hasFocus = selectionPopover.contains(document.activeElement);
  selectionPopover.hidden = true;
  if (hasFocus) focusActiveDocumentSurface();
}

/** Shows the selection on the line numbers and beside them. */
export function drawLineSelection(): void {
  state.sourceEditor?.setSelectedLines([...state.selectedLines]);
  markSelectedLines();
  if (state.selectedLines.size === 0) hideSelectionPopover();
  else scheduleSelectionPopoverPosition();
}

/** Leads the reader to the first of the selected lines. */
export function showSelectedLines(): void {
  const line = Math.min(...state.selectedLines);
  // Until the editor is there, the reader goes on reading.
  if (state.mode === 'live' && state.sourceEditor) state.sourceEditor.scrollToLine(line);
  else showLine(line, SELECTION_TOP_OFFSET);
}

export function scheduleSelectionPopoverPosition(): void {
  state.selectionPopoverFrame ??= requestAnimationFrame(() => {
    state.selectionPopoverFrame = null;
    positionSelectionPopover();
  });
}

/** Where the last selected line is seen: in the editor, or else in the rendered document; null out of sight. */
export function placeOfSelection() {
  const { sourceEditor, selectedLines, selectedLineButtons } = state;
  if (selectedLines.size === 0) return null;
  const editor = elements.sourceEditorPane.hidden ? null : sourceEditor;
  const surface = editor ? elements.sourceEditor : documentContent;
  const line = editor
    ? editor.lineRect(Math.max(...selectedLines))
    : selectedLineButtons.at(-1)?.getBoundingClientRect();
  if (!line) return null;
  const { top, bottom } = surface.getBoundingClientRect();
  // Who is led to a line has it at the very edge, and a diagram may be higher than the screen.
  const start = Math.max(top, line.top);
  const end = Math.min(bottom, line.top + line.height);
  return start < end ? { left: line.left, middle: (start + end) / 2 } : null;
}

/** Beside the last selected line, and never out of the pane. */
export function positionSelectionPopover(): void {
  const line = placeOfSelection();
  if (!line) {
    hideSelectionPopover();
    return;
  }
  selectionPopover.hidden = false;
  const pane = previewPane.getBoundingClientRect();
  const left = Math.max(
    line.left - pane.left - POPOVER_DISTANCE,
    selectionPopover.offsetWidth + POPOVER_DISTANCE,
  );
  selectionPopover.style.left = `${left}px`;
  selectionPopover.style.top = `${line.middle - pane.top}px`;
}
