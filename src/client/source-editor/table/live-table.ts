import { createTranslator } from '../../../../public/i18n.js';
import { isForInputMethod } from '../../../../public/input-method.js';
import type { SourceEditorOptions } from '../../../types/source-editor.js';
import { closestElement } from '../closest-element.js';
import type {
  LiveInteractionOptions,
  LiveTableInteraction,
  LiveTableSelection,
} from '../live-context.js';
import { exchangeCells } from './clipboard.js';
import { createTableEditing } from './editing.js';
import { createTableGestures } from './gestures.js';
import { pressKeyOnCells } from './keys.js';
import { SOURCE_EDITOR_TABLE_MESSAGES } from './messages.js';
import { prepareLiveTablePreview, previewAtLine } from './preview.js';

/**
 * Editing the tables of Live mode in place. Tables are found by their first line and cells by row and
 * column, never by elements: every change of a table draws it anew.
 */
export function createLiveTableInteraction(
  options: LiveInteractionOptions<LiveTableSelection> & Pick<SourceEditorOptions, 'onPasteImage'>,
): LiveTableInteraction {
  const { getView, getMode, locale, onPasteImage } = options;
  const translate = createTranslator(SOURCE_EDITOR_TABLE_MESSAGES, locale);
  const editing = createTableEditing(options, translate);
  /** Previews of tables whose text changed, with how far the ones before them were scrolled. */
  const redrawn: { readonly area: Element; readonly left: number; readonly top: number }[] = [];

  return {
    ...createTableGestures(editing, options),

    mount(container, block) {
      if (block.type !== 'table') return;
      if (!prepareLiveTablePreview(container, block, translate)) return;
      const area = container.querySelector('.table-scroll');
      area?.addEventListener('scroll', editing.scheduleRefresh, { passive: true });
      const root = getView()?.dom;
      const before = root && previewAtLine(root, block.startLine)?.querySelector('.table-scroll');
      if (area && before) redrawn.push({ area, left: before.scrollLeft, top: before.scrollTop });
      editing.scheduleRefresh();
    },
    handleUpdate(update) {
      for (const { area, left, top } of redrawn.splice(0)) area.scrollTo(left, top);
      editing.handleUpdate(update);
    },

    handleKeyDown(event) {
      const view = getView();
      const selection = editing.selection();
      if (!view || !selection || getMode() !== 'live') return false;
      // The first key of a word opens the cell, as any letter does.
      if (editing.isCellOpen() && isForInputMethod(event)) return false;
      if (event.key === 'Escape') {
        editing.leave({ commit: false });
        event.preventDefault();
      } else {
        const isElsewhere =
          editing.isCellOpen() || closestElement(event.target, '.live-edit-toolbar');
        if (isElsewhere || !pressKeyOnCells(editing, view.dom, selection, event)) return false;
      }
      event.stopPropagation();
      return true;
    },

    /** Selected cells open with the first key, which emojis from the system's list do not have. */
    handleTextWithoutKey(event) {
      const isForText = event.target === getView()?.contentDOM && event.inputType === 'insertText';
      if (!isForText || !event.data || !editing.selection()) return;
      event.preventDefault();
      event.stopPropagation();
      editing.typeInCell(event.data);
    },

    handleClipboard(event) {
      const view = getView();
      if (!view || !editing.selection()) return false;
      if (!exchangeCells(editing, view.dom, event, onPasteImage)) return false;
      event.preventDefault();
      event.stopPropagation();
      return true;
    },

    refreshPositions: editing.scheduleRefresh,
    hasSelection: () => editing.selection() !== null,
    clearSelection: editing.clear,
    commitEditor: editing.commitCell,
    cancelEditor: editing.cancelCell,
    saveEditor: editing.saveCell,
    destroy: editing.destroy,
  };
}
