import type { TextRange } from '../src/types/source-lines.js';
import type { TooltipEvidence } from './ui-tooltip-content.js';
import { elementIsOverflowing, type TooltipSource } from './ui-tooltip.js';

interface TreeItemTooltipOptions {
  readonly container: Element | null;
  readonly nameRangesForItem?: (item: HTMLElement, name: string) => readonly TextRange[];
  readonly detailRangesForItem?: (item: HTMLElement, detail: string) => readonly TextRange[];
  readonly searchDetailsForItem?: (
    item: HTMLElement,
  ) => { readonly evidence?: TooltipEvidence | null } | null | undefined;
  readonly delay?: number;
}

const LABEL_SELECTORS = new Map([
  ['file', '.tree-file-label'],
  ['directory', '.tree-directory-label'],
]);

function labelOf(item: HTMLElement): Element {
  const selector = LABEL_SELECTORS.get(item.dataset['treeItem'] ?? '');
  return (selector && item.querySelector(selector)) || item;
}

function documentTitleOf(item: HTMLElement): Element | null {
  return item.dataset['treeItem'] === 'file'
    ? item.querySelector('.tree-file-document-title')
    : null;
}

const textOf = (element: Element | null) => element?.textContent?.trim() ?? '';

/** Lets the entries of the file tree show what is cut off, and why a search found them. */
export function createTreeItemTooltipSource({
  container,
  nameRangesForItem = () => [],
  detailRangesForItem = () => [],
  searchDetailsForItem = () => null,
  delay = 250,
}: TreeItemTooltipOptions): TooltipSource {
  return {
    name: 'file-tree',
    container,
    placement: 'expansion',
    variant: 'expansion',
    delay,
    itemFromTarget: (target) => target.closest<HTMLElement>('[data-tree-item]'),
    details(item) {
      const name = textOf(labelOf(item));
      const path = textOf(documentTitleOf(item));
      return {
        name,
        nameRanges: nameRangesForItem(item, name),
        path,
        pathRanges: detailRangesForItem(item, path),
        evidence: searchDetailsForItem(item)?.evidence ?? null,
      };
    },
    key: (item) =>
      `${item.dataset['treeItem']}:${item.dataset['treePath'] ?? textOf(labelOf(item))}`,
    anchorElement: labelOf,
    shouldShow: (item) =>
      Boolean(searchDetailsForItem(item)?.evidence?.text.trim()) ||
      elementIsOverflowing(labelOf(item)) ||
      elementIsOverflowing(documentTitleOf(item)),
  };
}
