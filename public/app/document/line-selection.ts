import { updateActiveDocumentTabLocation } from '../../document-tabs.js';
import {
  formatLineReference,
  hashFromLines,
  selectionForSourceRange,
} from '../../line-selection.js';
import { recordTelemetryFeature } from '../../telemetry.js';
import { writeClipboard } from '../core/clipboard.js';
import { elements, previewPane } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { lineCountBucket } from '../core/usage-buckets.js';
import { replaceCurrentDocumentUrl, scheduleWorkbenchSessionPersist } from '../tabs/session.js';
import { applyDocumentTabState, currentTabStrip } from '../tabs/tab-state.js';
import { gutterButtonForLine, gutterButtons } from './gutter.js';

const SELECTION_TOP_OFFSET = 24;
const POPOVER_DISTANCE = 8;

const { documentContent, selectionPopover } = elements;

type ClickModifiers = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>;

export function selectSourceRange(start: number, end: number, modifiers: ClickModifiers): void {
  const selection = selectionForSourceRange({
    selectedLines: state.selectedLines,
    selectionAnchor: state.selectionAnchor,
    start,
    end,
    extend: modifiers.shiftKey,
    toggle: modifiers.metaKey || modifiers.ctrlKey,
  });
  state.selectedLines = new Set(selection.selectedLines);
  state.selectionAnchor = selection.selectionAnchor;
  updateLineSelectionUi();
}

export function clearLineSelection(): void {
  state.selectedLines = new Set();
  state.selectionAnchor = null;
  updateLineSelectionUi();
}

function isWholeRangeSelected(start: number, end: number): boolean {
  for (let line = start; line <= end; line += 1) if (!state.selectedLines.has(line)) return false;
  return true;
}

/** Shows the selection on the line numbers, in the address and in the tab's history. */
export function updateLineSelectionUi(): void {
  for (const { element, start, end } of gutterButtons()) {
    element.classList.toggle('is-selected', isWholeRangeSelected(start, end));
  }
  if (state.selectedLines.size === 0) selectionPopover.hidden = true;
  else scheduleSelectionPopoverPosition();
  replaceLineHash(hashFromLines(state.selectedLines));
}

function replaceLineHash(hash: string): void {
  if (!state.currentDocument) return;
  const strip = currentTabStrip();
  applyDocumentTabState(updateActiveDocumentTabLocation({ ...strip, location: { hash } }));
  replaceCurrentDocumentUrl();
  scheduleWorkbenchSessionPersist();
}

export function scrollToHashSelectedLine(): void {
  if (state.selectedLines.size === 0) return;
  const button = gutterButtonForLine(Math.min(...state.selectedLines))?.element;
  if (button) {
    const distance =
      button.getBoundingClientRect().top - documentContent.getBoundingClientRect().top;
    documentContent.scrollTop += distance - SELECTION_TOP_OFFSET;
  }
  scheduleSelectionPopoverPosition();
}

export function scheduleSelectionPopoverPosition(): void {
  state.selectionPopoverFrame ??= requestAnimationFrame(() => {
    state.selectionPopoverFrame = null;
    positionSelectionPopover();
  });
}

/** Beside the last selected line, and never out of the pane. */
function positionSelectionPopover(): void {
  const lastLine = state.selectedLines.size > 0 ? Math.max(...state.selectedLines) : null;
  const button = state.currentDocument && lastLine !== null ? gutterButtonForLine(lastLine) : null;
  selectionPopover.hidden = button === null;
  if (!button) return;
  const line = button.element.getBoundingClientRect();
  const pane = previewPane.getBoundingClientRect();
  const left = Math.max(
    line.left - pane.left - POPOVER_DISTANCE,
    selectionPopover.offsetWidth + POPOVER_DISTANCE,
  );
  selectionPopover.style.left = `${left}px`;
  selectionPopover.style.top = `${line.top - pane.top + line.height / 2}px`;
}

export async function copyCurrentLineReference(): Promise<void> {
  const { currentDocument, selectedLines } = state;
  if (!currentDocument || selectedLines.size === 0) return;
  const { path, sourceLines } = currentDocument;
  const copying = writeClipboard(formatLineReference({ path, selectedLines, sourceLines }));
  clearLineSelection();
  showCopyToast(t('toast.locationCopied'));
  try {
    await copying;
    recordTelemetryFeature('line_reference.copy', {
      line_count_bucket: lineCountBucket(selectedLines.size),
    });
  } catch {
    showCopyToast(t('toast.copyFailed'));
  }
}
