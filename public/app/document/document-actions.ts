import { SHORTCUTS } from '../../shortcut-commands.js';
import {
  canEditCurrentDocument,
  canEditCurrentRepo,
  isMarkdownDocument,
} from '../core/edit-right.js';
import { elements, modeButtons } from '../core/elements.js';
import { isFavoriteItem } from '../core/favorites.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setShortcutTooltip, shortcutTooltip } from '../core/tooltips.js';
import { isEditingModeName } from './view-mode.js';

/** Offers what can be done with the shown document. */
export function updateDocumentActions(): void {
  elements.floatingDocumentActions.hidden = state.currentDocument === null;
  for (const button of modeButtons) {
    if (isEditingModeName(button.dataset['mode'] ?? '')) {
      button.disabled = !canEditCurrentDocument();
    }
  }
  elements.documentActionsMore.disabled = state.currentDocument === null;
  elements.documentNew.disabled = !canEditCurrentRepo();
  elements.emptyNewDocument.disabled = !canEditCurrentRepo();
  const isShareable = state.currentDocument !== null && isMarkdownDocument();
  elements.documentFavoriteToggle.hidden = !isShareable;
  elements.copyShareLink.hidden = !isShareable;
  elements.copyShareLink.disabled = !isShareable || state.isSharing;
  updateDocumentFavoriteToggle();
}

/** Shows on the star whether the document is a favorite. */
export function updateDocumentFavoriteToggle(): void {
  const { documentFavoriteToggle: star } = elements;
  const isFavorite = isFavoriteItem('document', state.currentFile);
  const label = t(isFavorite ? 'action.removeFavorite' : 'action.addFavorite');
  const { keys } = SHORTCUTS.toggleFavorite;
  star.setAttribute('aria-pressed', String(isFavorite));
  star.setAttribute('aria-label', shortcutTooltip(label, keys));
  setShortcutTooltip(star, label, keys);
}
