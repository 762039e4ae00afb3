import { tabTitleFromPath } from '../../document-tabs.js';
import { textFilterMatchRanges } from '../../frontmatter-filters.js';
import { createTreeItemTooltipSource } from '../../tree-item-tooltip.js';
import { createUiTooltip, elementIsOverflowing, type TooltipSource } from '../../ui-tooltip.js';
import { elements } from './elements.js';
import { state } from './state.js';

const { appDialog, appShell, documentOutline, documentTabs, fileTree, gitSyncPanel } = elements;

/** Hints of controls; the attributes are written by `setUiTooltip`. */
const actionSource: TooltipSource = {
  name: 'action',
  container: appShell,
  variant: 'action',
  delay: 450,
  placement: ({ dataset }) => dataset['uiTooltipPlacement'] ?? 'bottom',
  itemFromTarget: (target) => target.closest<HTMLElement>('[data-ui-tooltip]'),
  details: ({ dataset }) => ({
    title: dataset['uiTooltip'] ?? '',
    detail: dataset['uiTooltipDetail'] ?? '',
    shortcut: dataset['uiTooltipShortcut'] ?? '',
  }),
  key: ({ id, dataset }) => id || `${dataset['uiTooltip']}:${dataset['uiTooltipShortcut'] ?? ''}`,
};

const tabSource: TooltipSource = {
  name: 'document-tab',
  container: documentTabs,
  variant: 'content',
  delay: 300,
  placement: 'bottom-start',
  itemFromTarget: (target) => target.closest<HTMLElement>('[data-document-tab-id]'),
  details: ({ dataset }) => {
    const path = dataset['documentTabPath'] ?? '';
    return { title: tabTitleFromPath(path), detail: path.replace(/^[/\\]+/, '') };
  },
  key: ({ dataset }) => dataset['documentTabId'] ?? '',
  describedElement: (item) => item.querySelector('.document-tab-title') ?? item,
};

const outlineLabel = (item: HTMLElement) => item.querySelector('.outline-link-label') ?? item;

const outlineSource: TooltipSource = {
  name: 'document-outline',
  container: documentOutline,
  variant: 'expansion',
  delay: 250,
  placement: 'expansion',
  itemFromTarget: (target) =>
    target.closest<HTMLElement>('[data-outline-target], [data-outline-document-start]'),
  details: (item) => ({ title: item.textContent?.trim() ?? '' }),
  key: ({ dataset }) => dataset['outlineTarget'] ?? 'document-start',
  anchorElement: outlineLabel,
  shouldShow: (item) => elementIsOverflowing(outlineLabel(item)),
};

/** Stands before the document's summary in the description of a row that a search found by it. */
export const AI_SNIPPET_LABEL = 'AI snippet: ';

const searchRanges = (text: string) =>
  state.sidebarTab === 'all' ? textFilterMatchRanges(text, state.filter) : [];

const treeSource = createTreeItemTooltipSource({
  container: fileTree,
  nameRangesForItem: (_, name) => searchRanges(name),
  detailRangesForItem: (_, detail) => searchRanges(detail),
  searchDetailsForItem({ ariaDescription }) {
    const description = ariaDescription ?? '';
    // That of a changed file begins with the change.
    const at = description.indexOf(AI_SNIPPET_LABEL);
    if (at < 0) return null;
    const text = description.slice(at + AI_SNIPPET_LABEL.length);
    return { evidence: { label: 'AI', text, ranges: searchRanges(text) } };
  },
});

/** The one tooltip of the page. Behind a dialog only the dialog's own controls have hints. */
export const uiTooltip = createUiTooltip({
  tooltip: elements.uiTooltip,
  boundsElement: appShell,
  sources: [actionSource, tabSource, treeSource, outlineSource],
  isBlocked: ({ name }) => name !== 'action' && !(gitSyncPanel.hidden && appDialog.hidden),
});
