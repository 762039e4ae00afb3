import type { ViewMode } from '../../../src/types/preferences.js';
import { modeFromStorageValue, writeModePreference } from '../../mode-preference.js';
import { setTelemetryMode } from '../../telemetry.js';
import { isDocumentAwaited } from '../core/current-document.js';
import { canEditCurrentDocument, canEditCurrentRepo } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { persistAppPreference } from '../core/preferences.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { latestKeys, writeEarlyKeys } from '../document/early-keys.js';
import { refreshDocumentSearch } from '../document/find.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { endOutlineClickGuard } from '../document/outline.js';
import { drawMode, isEditingModeName } from '../document/view-mode.js';
import {
  commitOpenCell,
  ensureSourceEditor,
  showDocumentInEditor,
} from '../editing/editor-host.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';
import { applyEditCapability, renderBranchStatus } from '../repository/status.js';
import { updateLineSelectionUi } from './select-lines.js';
import { offerWords } from './writing/offer-words.js';
import { keepReadingLine } from './writing/scroll-sync.js';

interface ModeOptions {
  /** Remember the mode for the next start. */
  readonly persist?: boolean;
  readonly focus?: boolean;
}

/** Shows the document in a mode. It never saves: a document may be on its way into the page. */
export function setMode(
  requestedMode: string,
  { persist = true, focus = true }: ModeOptions = {},
): void {
  commitOpenCell();
  closeLiveToolbar();
  endOutlineClickGuard();
  const showReadingLine = keepReadingLine();
  const wanted = modeFromStorageValue(requestedMode);
  const mayEdit = canEditCurrentDocument();
  // What is on its way may be edited.
  const isRefused = isEditingModeName(wanted) && !mayEdit && !isDocumentAwaited();
  const mode: ViewMode = isRefused ? 'preview' : wanted;
  state.mode = mode;
  setTelemetryMode(mode);
  if (persist && !isRefused && canEditCurrentRepo()) {
    writeModePreference(mode);
    persistAppPreference('mode', mode);
  }
  const { sourceEditor } = state;
  const isEditing = isEditingModeName(mode);
  // Until there is something to write in, the reader goes on reading.
  drawMode(isEditing && !(sourceEditor && mayEdit) ? 'preview' : mode);
  showDocumentInEditor();
  sourceEditor?.setMode(mode);
  if (isEditing && !sourceEditor) void waitForEditor();
  updateLineSelectionUi();
  if (focus) focusActiveDocumentSurface();
  showReadingLine();
  if (isEditing && focus) sourceEditor?.bringCursorIntoSight();
  refreshDocumentSearch();
}

async function waitForEditor(): Promise<void> {
  const askedAt = performance.now();
  try {
    await ensureSourceEditor();
  } catch {
    showCopyToast(t('error.editorLoad'));
    setMode('preview', { persist: false, focus: false });
    void offerWords(latestKeys(), askedAt);
    return;
  }
  const focus = document.activeElement === elements.earlyKeys;
  // Document and mode may be others by now.
  if (isEditingModeName(state.mode)) setMode(state.mode, { persist: false, focus });
  writeEarlyKeys();
}

/** Shows what may be edited now, and leaves the editor where that is nothing. */
export function enforceCurrentRepoEditCapability(): void {
  renderBranchStatus();
  applyEditCapability();
  if (!isEditingModeName(state.mode)) return;
  const quietly = { persist: false, focus: false };
  if (!canEditCurrentDocument()) {
    if (!isDocumentAwaited()) setMode('preview', quietly);
  } else if (elements.sourceEditorPane.hidden && state.sourceEditor) setMode(state.mode, quietly);
}
