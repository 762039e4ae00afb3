import { createElement } from '../../create-element.js';
// The repositories that the desktop app keeps open. It owns the list: whatever is chosen here is asked
// of it by an address, and what comes of that is seen from the list that it sends next.
import type { ListPlacement } from '../../document-tabs.js';
import {
  defaultRepositoryPanelSelection,
  type RepositoryPanelItem,
  reorderRepositoryPanelItems,
  repositoryPanelActionUrl,
  repositoryPanelReorderUrl,
  type VisibleRepositoryPanelItem,
  visibleRepositoryPanelItems,
} from '../../repository-panel.js';
import { openDesktopAction } from '../core/desktop-action.js';
import { elements } from '../core/elements.js';
import { borrowFocus, returnFocus } from '../core/kept-keys.js';
import { attachListDrag } from '../core/list-drag.js';
import { closeFileActionMenu } from '../core/menu.js';
import { updatePageInert } from '../core/page-cover.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { platformShortcutLabel } from '../core/tooltips.js';

const ROW_ATTRIBUTE = 'data-repository-panel-row';

const {
  repositoryPanel: panel,
  repositoryPanelList: list,
  repositoryPanelSearch: search,
  repositoryPanelToggle: toggle,
} = elements;

export function visiblePanelItems(): readonly VisibleRepositoryPanelItem[] {
  return visibleRepositoryPanelItems(state.repositoryPanelItems, search.value);
}

const optionId = (id: string) => `repository-panel-option-${id}`;

function keyLabel({ current, shortcut }: VisibleRepositoryPanelItem): string {
  if (current) return t('repository.current');
  return shortcut === null ? '' : platformShortcutLabel(`Command+${shortcut}`);
}

function rowElement(item: VisibleRepositoryPanelItem): HTMLElement {
  const { id, name, context, current } = item;
  const isSelected = id === state.repositoryPanelSelectedId;
  const handle = createElement(
    'button',
    'repository-panel-row-drag',
    {
      type: 'button',
      'data-repository-panel-drag': id,
      'aria-label': t('repository.reorder', { repository: name }),
      'aria-keyshortcuts': 'ArrowUp ArrowDown',
      'data-ui-tooltip': t('repository.reorderHint'),
    },
    ['⠿'],
  );
  const main = createElement(
    'button',
    'repository-panel-row-main',
    {
      type: 'button',
      id: optionId(id),
      role: 'option',
      'data-repository-panel-id': id,
      'aria-selected': String(isSelected),
      'aria-current': current && 'true',
    },
    [
      createElement('span', 'repository-panel-row-check', {}, [current ? '✓' : '']),
      createElement('span', 'repository-panel-row-name', {}, [name]),
      ...(context ? [createElement('span', 'repository-panel-row-context', {}, [context])] : []),
      createElement('span', 'repository-panel-row-key', {}, [keyLabel(item)]),
    ],
  );
  const actions = createElement(
    'button',
    'repository-panel-row-action',
    {
      type: 'button',
      'data-repository-panel-action': id,
      'aria-label': t('repository.actions', { repository: name }),
      'aria-haspopup': 'menu',
      'aria-expanded': 'false',
    },
    ['···'],
  );
  const className = isSelected ? 'repository-panel-row is-selected' : 'repository-panel-row';
  return createElement('div', className, { [ROW_ATTRIBUTE]: id }, [handle, main, actions]);
}

export function renderRepositoryPanel(): void {
  const items = visiblePanelItems();
  const isShown = items.some(({ id }) => id === state.repositoryPanelSelectedId);
  if (!isShown) state.repositoryPanelSelectedId = defaultRepositoryPanelSelection(items);
  redrawList(list, ROW_ATTRIBUTE, items.map(rowElement));
  list.hidden = items.length === 0;
  elements.repositoryPanelEmpty.hidden = items.length > 0;
  const selectedId = state.repositoryPanelSelectedId;
  if (selectedId) search.setAttribute('aria-activedescendant', optionId(selectedId));
  else search.removeAttribute('aria-activedescendant');
}

export function selectPanelItem(id: string): void {
  state.repositoryPanelSelectedId = id;
  renderRepositoryPanel();
  document.getElementById(optionId(id))?.scrollIntoView({ block: 'nearest' });
  search.focus({ preventScroll: true });
}

/** Shows the list, or draws it anew where it is shown already. */
export function openPanel(items: readonly RepositoryPanelItem[]): void {
  if (panel.hidden) {
    borrowFocus(panel, toggle);
    search.value = '';
  }
  state.repositoryPanelItems = items;
  panel.hidden = false;
  toggle.setAttribute('aria-expanded', 'true');
  updatePageInert();
  renderRepositoryPanel();
  search.focus({ preventScroll: true });
  search.select();
}

interface ClosingOptions {
  /** False when the app is asked for something that closes the panel there too. */
  readonly notifyDesktop?: boolean;
  readonly restoreFocus?: boolean;
}

export function closeRepositoryPanel({
  notifyDesktop = true,
  restoreFocus = true,
}: ClosingOptions = {}): void {
  if (panel.hidden) return;
  closeFileActionMenu();
  panel.hidden = true;
  toggle.setAttribute('aria-expanded', 'false');
  updatePageInert();
  state.repositoryPanelItems = [];
  state.repositoryPanelSelectedId = '';
  renderRepositoryPanel();
  if (restoreFocus) returnFocus(panel);
  if (notifyDesktop) openDesktopAction(repositoryPanelActionUrl('close'));
}

/** Moves a repository beside another one, among those too that the search hides. */
export function reorderPanelItems(
  movedId: string,
  targetId: string,
  placement: ListPlacement,
): void {
  const { repositoryPanelItems: items } = state;
  const reordered = reorderRepositoryPanelItems(items, movedId, targetId, placement);
  if (reordered.every(({ id }, index) => id === items[index]?.id)) return;
  state.repositoryPanelItems = reordered;
  state.repositoryPanelSelectedId = movedId;
  renderRepositoryPanel();
  const url = repositoryPanelReorderUrl(reordered.map(({ id }) => id));
  if (url) openDesktopAction(url);
}

export function attachPanelDrag(): void {
  attachListDrag({
    list,
    attribute: ROW_ATTRIBUTE,
    axis: 'y',
    thresholdPx: 4,
    edgePx: 32,
    scrollPx: 16,
    canDrag: (pressed) =>
      state.repositoryPanelItems.length > 1 &&
      pressed.closest('.repository-panel-row-drag') !== null,
    targetAt: (rows, y) =>
      rows.find((row) => row.getBoundingClientRect().bottom > y) ?? rows.at(-1),
    onDrop: reorderPanelItems,
  });
}
