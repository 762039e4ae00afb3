import { isForInputMethod } from '../../input-method.js';
import { moveRepositoryPanelSelection, repositoryPanelActionUrl } from '../../repository-panel.js';
import {
  activateRepositoryPanelItem,
  askForRepositoryPanel,
  openAnotherRepositoryFromPanel,
} from '../actions/choose-repository.js';
import { openDesktopAction } from '../core/desktop-action.js';
import { elements } from '../core/elements.js';
import { showMenuBelow } from '../core/menu.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import {
  attachPanelDrag,
  closeRepositoryPanel,
  renderRepositoryPanel,
  reorderPanelItems,
  selectPanelItem,
  visiblePanelItems,
} from '../repository/repository-panel.js';

function showRepositoryPanelActions(button: HTMLElement, repositoryId: string): void {
  const item = state.repositoryPanelItems.find(({ id }) => id === repositoryId);
  if (!item) return;
  showMenuBelow(button, [
    {
      id: 'remove-repository',
      label: t(item.current ? 'repository.removeCurrent' : 'repository.remove'),
      run: () => openDesktopAction(repositoryPanelActionUrl('remove', repositoryId)),
    },
  ]);
}

/** The press counts beside the panel: a click may also end there that began with dragging a row. */
function handlePanelPress({ target, button }: MouseEvent): void {
  if (target === elements.repositoryPanel && button === 0) closeRepositoryPanel();
}

function handlePanelClick(event: MouseEvent): void {
  const { target } = event;
  const button = target instanceof Element ? target.closest('button') : null;
  const { repositoryPanelAction, repositoryPanelId } = button?.dataset ?? {};
  if (button && repositoryPanelAction) {
    // A click beside a menu closes it, and this one is about to open it.
    event.stopPropagation();
    showRepositoryPanelActions(button, repositoryPanelAction);
  } else if (repositoryPanelId) {
    activateRepositoryPanelItem(visiblePanelItems().find(({ id }) => id === repositoryPanelId));
  }
}

/** The arrow keys on its handle move a repository past the one above or below it. */
function moveByKey(id: string, direction: -1 | 1): void {
  const items = visiblePanelItems();
  const position = items.findIndex((item) => item.id === id) + direction;
  const neighbour = position < 0 ? undefined : items[position];
  if (neighbour) reorderPanelItems(id, neighbour.id, direction < 0 ? 'before' : 'after');
}

function selectByKey(key: string): void {
  const items = visiblePanelItems();
  const selectedId = state.repositoryPanelSelectedId;
  const next = {
    Home: items[0]?.id,
    End: items.at(-1)?.id,
    ArrowUp: moveRepositoryPanelSelection(items, selectedId, -1),
    ArrowDown: moveRepositoryPanelSelection(items, selectedId, 1),
  }[key];
  if (next) selectPanelItem(next);
}

/** Answers whether the key means something here. */
function handleKey({ key, target }: KeyboardEvent): boolean {
  const draggedId = target instanceof HTMLElement && target.dataset['repositoryPanelDrag'];
  switch (key) {
    case 'Escape':
      closeRepositoryPanel();
      return true;
    case 'ArrowUp':
    case 'ArrowDown':
      if (draggedId) moveByKey(draggedId, key === 'ArrowUp' ? -1 : 1);
      else selectByKey(key);
      return true;
    case 'Home':
    case 'End':
      selectByKey(key);
      return true;
    case 'Enter':
      if (target !== elements.repositoryPanelSearch) return false;
      activateRepositoryPanelItem(
        visiblePanelItems().find(({ id }) => id === state.repositoryPanelSelectedId),
      );
      return true;
    default:
      return false;
  }
}

function handlePanelKeydown(event: KeyboardEvent): void {
  // Input methods have these keys for themselves.
  if (isForInputMethod(event) || !handleKey(event)) return;
  event.preventDefault();
  event.stopPropagation();
}

export function wireRepositoryPanel(): void {
  elements.repositoryPanelToggle.hidden = !state.desktopPreferencesAvailable;
  elements.repositoryPanelToggle.addEventListener('click', askForRepositoryPanel);
  elements.repositoryPanel.addEventListener('mousedown', handlePanelPress);
  elements.repositoryPanel.addEventListener('click', handlePanelClick);
  elements.repositoryPanel.addEventListener('keydown', handlePanelKeydown);
  elements.repositoryPanelClose.addEventListener('click', () => closeRepositoryPanel());
  elements.repositoryPanelSearch.addEventListener('input', renderRepositoryPanel);
  elements.repositoryPanelOpen.addEventListener('click', openAnotherRepositoryFromPanel);
  attachPanelDrag();
}
