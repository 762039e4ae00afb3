import { elements, previewPane } from '../core/elements.js';
import { state } from '../core/state.js';
import { layOutThrough, showLineNumbers } from './gradual-layout.js';
import { type GutterButton, gutterButtons, syncAnchoredSourceLineGutters } from './gutter.js';

const SELECTION_TOP_OFFSET = 24;
const POPOVER_DISTANCE = 8;

const { documentContent, selectionPopover } = elements;

export function setSelectedLines(lines: readonly number[]): void {
  state.selectedLines = new Set(lines);
  state.selectionAnchor = lines.at(-1) ?? null;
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
}

/** Shows the selection on the line numbers and beside them. */
export function drawLineSelection(): void {
  state.sourceEditor?.setSelectedLines([...state.selectedLines]);
  markSelectedLines();
  if (state.selectedLines.size === 0) selectionPopover.hidden = true;
  else scheduleSelectionPopoverPosition();
}

/** Scrolls to the selection; answers whether there is one to see. */
export function showSelectedLines(): boolean {
  const [button] = state.selectedLineButtons;
  if (!button) return false;
  layOutThrough(button);
  syncAnchoredSourceLineGutters();
  const distance = button.getBoundingClientRect().top - documentContent.getBoundingClientRect().top;
  documentContent.scrollTop += distance - SELECTION_TOP_OFFSET;
  return true;
}

export function scheduleSelectionPopoverPosition(): void {
  state.selectionPopoverFrame ??= requestAnimationFrame(() => {
    state.selectionPopoverFrame = null;
    positionSelectionPopover();
  });
}

/** Beside the last selected line, and never out of the pane. */
function positionSelectionPopover(): void {
  const button = state.selectedLineButtons.at(-1);
  selectionPopover.hidden = button === undefined;
  if (!button) return;
  const line = button.getBoundingClientRect();
  const pane = previewPane.getBoundingClientRect();
  const left = Math.max(
    line.left - pane.left - POPOVER_DISTANCE,
    selectionPopover.offsetWidth + POPOVER_DISTANCE,
  );
  selectionPopover.style.left = `${left}px`;
  selectionPopover.style.top = `${line.top - pane.top + line.height / 2}px`;
}
