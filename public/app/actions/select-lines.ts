import { updateActiveDocumentTabLocation } from '../../document-tabs.js';
import {
  formatLineReference,
  hashFromLines,
  selectionForSourceRange,
} from '../../line-selection.js';
import { recordTelemetryFeature } from '../../telemetry.js';
import { writeClipboard } from '../core/clipboard.js';
import { replaceCurrentDocumentUrl, shownSourceLines } from '../core/current-document.js';
import { scheduleWorkbenchSessionPersist } from '../core/session.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { lineCountBucket } from '../core/usage-buckets.js';
import { drawLineSelection, setSelectedLines } from '../document/line-selection.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';
import {
  applyDocumentTabState,
  currentTabStrip,
  isActiveDocumentShown,
} from '../tabs/tab-state.js';

type ClickModifiers = Pick<MouseEvent, 'shiftKey' | 'metaKey' | 'ctrlKey'>;

export function selectSourceRange(start: number, end: number, modifiers: ClickModifiers): void {
  closeLiveToolbar();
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
  setSelectedLines([]);
  updateLineSelectionUi();
}

/** Shows the selection on the line numbers, in the address and in the tab's history. */
export function updateLineSelectionUi(): void {
  drawLineSelection();
  replaceLineHash(hashFromLines(state.selectedLines));
}

function replaceLineHash(hash: string): void {
  if (!isActiveDocumentShown()) return;
  const strip = currentTabStrip();
  applyDocumentTabState(updateActiveDocumentTabLocation({ ...strip, location: { hash } }));
  replaceCurrentDocumentUrl();
  scheduleWorkbenchSessionPersist();
}

export async function copyCurrentLineReference(): Promise<void> {
  const { currentDocument, selectedLines } = state;
  if (!currentDocument || selectedLines.size === 0) return;
  const { path } = currentDocument;
  const sourceLines = shownSourceLines();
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
