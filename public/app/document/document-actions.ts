import { canEditCurrentDocument } from '../core/edit-right.js';
import { elements, modeButtons } from '../core/elements.js';
import { state } from '../core/state.js';
import { isEditingModeName } from './view-mode.js';

/** Offers what can be done with the shown document. */
export function updateDocumentActions(): void {
  elements.floatingDocumentActions.hidden = state.currentDocument === null;
  for (const button of modeButtons) {
    if (isEditingModeName(button.dataset['mode'] ?? '')) {
      button.disabled = !canEditCurrentDocument();
    }
  }
}
