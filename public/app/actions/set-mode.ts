import type { ViewMode } from '../../../src/types/preferences.js';
import { modeFromStorageValue, writeModePreference } from '../../mode-preference.js';
import { setTelemetryMode } from '../../telemetry.js';
import { canEditCurrentDocument, canEditCurrentRepo } from '../core/edit-right.js';
import { persistAppPreference } from '../core/preferences.js';
import { state } from '../core/state.js';
import { endOutlineClickGuard } from '../document/outline.js';
import { drawMode, isEditingModeName } from '../document/view-mode.js';
import { applyEditCapability, renderBranchStatus } from '../repository/status.js';
import { updateLineSelectionUi } from './select-lines.js';

/** The editing modes wait for the editor: a saved choice of one is kept, and shown as Preview. */
export function setMode(
  requestedMode: string,
  { persist = true }: { readonly persist?: boolean; readonly focus?: boolean } = {},
): void {
  endOutlineClickGuard();
  const wanted = modeFromStorageValue(requestedMode);
  const isRefused = isEditingModeName(wanted);
  const mode: ViewMode = isRefused ? 'preview' : wanted;
  state.mode = mode;
  setTelemetryMode(mode);
  if (persist && !isRefused && canEditCurrentRepo()) {
    writeModePreference(mode);
    persistAppPreference('mode', mode);
  }
  drawMode(mode);
  updateLineSelectionUi();
}

/** Shows what may be edited now, and leaves the editor where that is nothing. */
export function enforceCurrentRepoEditCapability(): void {
  renderBranchStatus();
  applyEditCapability();
  if (isEditingModeName(state.mode) && !canEditCurrentDocument()) {
    setMode('preview', { persist: false, focus: false });
  }
}
