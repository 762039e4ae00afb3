import { createTranslator } from '../../../public/i18n.js';
import { closestElement } from './closest-element.js';
import type {
  LiveInteractionOptions,
  LiveTableInteraction,
  LiveTableSelection,
} from './live-context.js';
import { createTableEditing } from './live-table-editing.js';
import { createTableGestures } from './live-table-gestures.js';
import { pressKeyOnCells } from './live-table-keys.js';
import { SOURCE_EDITOR_TABLE_MESSAGES } from './live-table-messages.js';
import { prepareLiveTablePreview } from './live-table-preview.js';

/**
 * Editing the tables of Live mode in place. Tables are found by their first line and cells by row and
 * column, never by elements: every change of a table draws it anew.
 */
export function createLiveTableInteraction(
  options: LiveInteractionOptions<LiveTableSelection>,
): LiveTableInteraction {
  const { getView, getMode, locale } = options;
  const translate = createTranslator(SOURCE_EDITOR_TABLE_MESSAGES, locale);
  const editing = createTableEditing(options, translate);

  return {
    ...createTableGestures(editing, options),

    mount(container, block) {
      if (block.type !== 'table') return;
      if (!prepareLiveTablePreview(container, block, translate)) return;
      container
        .querySelector('.table-scroll')
        ?.addEventListener('scroll', editing.scheduleRefresh, { passive: true });
      editing.scheduleRefresh();
    },
    handleUpdate: editing.handleUpdate,

    handleKeyDown(event) {
      const view = getView();
      const selection = editing.selection();
      if (!view || !selection || getMode() !== 'live' || event.isComposing) return false;
      if (event.key === 'Escape') {
        editing.clear({ commit: false });
        event.preventDefault();
      } else {
        const isElsewhere =
          editing.isCellOpen() || closestElement(event.target, '.live-edit-toolbar');
        if (isElsewhere || !pressKeyOnCells(editing, view.dom, selection, event)) return false;
      }
      event.stopPropagation();
      return true;
    },

    refreshPositions: editing.scheduleRefresh,
    hasSelection: () => editing.selection() !== null,
    clearSelection: editing.clear,
    commitEditor: editing.commitCell,
    cancelEditor: editing.cancelCell,
    destroy: editing.destroy,
  };
}
