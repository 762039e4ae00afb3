import type { ViewMode } from '../../../src/types/preferences.js';
import { modeFromStorageValue, writeModePreference } from '../../mode-preference.js';
import { setTelemetryMode } from '../../telemetry.js';
import { elements, modeButtons, previewPane } from '../core/elements.js';
import { state } from '../core/state.js';
import { persistAppPreference } from '../core/preferences.js';
import { canEditCurrentRepo } from '../core/edit-right.js';
import { updateLineSelectionUi } from './line-selection.js';
import { endOutlineClickGuard } from './outline.js';

export function isEditingModeName(mode: string): boolean {
  return mode === 'source' || mode === 'live';
}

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

  previewPane.classList.toggle('is-source-mode', mode === 'source');
  previewPane.classList.toggle('is-live-mode', mode === 'live');
  elements.documentContent.hidden = mode === 'live';
  elements.sourceSplitter.hidden = mode !== 'source';
  elements.sourceEditorPane.hidden = !isEditingModeName(mode);
  elements.documentBody.hidden = false;
  for (const button of modeButtons) {
    const isActive = button.dataset['mode'] === mode;
    button.classList.toggle('is-active', isActive);
    button.setAttribute('aria-pressed', String(isActive));
  }
  updateLineSelectionUi();
}
