import type { ViewMode } from '../../../src/types/preferences.js';
import { elements, modeButtons, previewPane } from '../core/elements.js';

export function isEditingModeName(mode: string): boolean {
  return mode === 'source' || mode === 'live';
}

/** Shows the surfaces that belong to a mode, and marks its button. */
export function drawMode(mode: ViewMode): void {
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
}
