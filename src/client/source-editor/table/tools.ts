import {
  alignMarkdownTableColumns,
  applyMarkdownTableHighlightColor,
  applyMarkdownTableTextColor,
  applyMarkdownTableTextStyle,
  clearMarkdownTableTextFormatting,
  type MarkdownTableEditResult,
  markdownTableSelectionFormatState,
} from '../../../content/tables/pipe-table-editing.js';
import type { MarkdownTableSelection } from '../../../content/tables/pipe-table.js';
import { closestElement } from '../closest-element.js';

/** A new source for a table, or null where the edit does not fit it. */
export type TableEdit = (
  source: string,
  selection: MarkdownTableSelection,
) => MarkdownTableEditResult | null;

const STYLES = ['bold', 'italic', 'strikethrough'] as const;

/** What all selected cells have is taken off, what some of them lack is given to all. */
function toggleStyle(style: (typeof STYLES)[number]): TableEdit {
  return (source, corners) => {
    const isOn = markdownTableSelectionFormatState(source, corners)?.[style] === true;
    return applyMarkdownTableTextStyle(source, corners, style, !isOn);
  };
}

/** The edit that a press on one of the toolbar's buttons asks for. */
export function tableEditAt(target: EventTarget | null): TableEdit | null {
  const pressed = (action: string): string | null => {
    const attribute = `data-live-table-${action}-action`;
    return closestElement(target, `[${attribute}]`)?.getAttribute(attribute) ?? null;
  };

  const format = pressed('format');
  if (format === 'clear') return clearMarkdownTableTextFormatting;
  const style = STYLES.find((name) => name === format);
  if (style) return toggleStyle(style);

  const color = pressed('color');
  if (color) {
    const value = color === 'clear' ? null : color;
    return (source, corners) => applyMarkdownTableTextColor(source, corners, value);
  }
  const highlight = pressed('highlight');
  if (highlight) {
    const value = highlight === 'clear' ? null : highlight;
    return (source, corners) => applyMarkdownTableHighlightColor(source, corners, value);
  }
  const alignment = pressed('align');
  return alignment
    ? (source, corners) => alignMarkdownTableColumns(source, corners, alignment)
    : null;
}
