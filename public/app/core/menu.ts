// The one menu of the page. Whoever opens it says what stands in it and what each item does.
import type { ShortcutAction } from '../../../src/types/shortcut-action.js';
import { createElement } from '../../create-element.js';
import { elements } from './elements.js';
import { borrowFocus, returnFocus } from './kept-keys.js';
import { state } from './state.js';
import type { MenuEntry, MenuItem, MenuItemId } from './state/frame.js';
import { hideUiTooltip, platformShortcutLabel } from './tooltips.js';

const MARGIN = 8;
const BELOW_BUTTON = 4;

const { fileActionMenu: menu } = elements;

interface MenuPlace {
  readonly x: number;
  readonly y: number;
  /** The menu ends at the point instead of beginning there. */
  readonly alignRight?: boolean;
  /** What the menu is about: it has the keys afterwards where nobody had them before. */
  readonly owner: HTMLElement;
  /** The button that opened the menu and says so. */
  readonly opener?: HTMLElement;
}

function itemElement({ id, label, shortcuts = [], disabled, checked }: MenuItem): HTMLElement {
  const keys = shortcuts.map((shortcut) => platformShortcutLabel(shortcut.keys));
  const check = createElement('span', 'file-action-menu-check', { 'aria-hidden': 'true' }, [
    checked ? '✓' : '',
  ]);
  const leading = createElement('span', 'file-action-menu-leading', {}, [
    ...(checked === undefined ? [] : [check]),
    createElement('span', 'file-action-menu-label', {}, [label]),
  ]);
  const trailing = createElement('span', 'file-action-menu-shortcut', { 'aria-hidden': 'true' }, [
    keys.join(' · '),
  ]);
  const attributes = {
    type: 'button',
    role: checked === undefined ? 'menuitem' : 'menuitemcheckbox',
    'data-file-action': id,
    'aria-checked': checked === undefined ? null : String(checked),
    'aria-label': keys.length > 0 ? `${label} (${keys.join(', ')})` : null,
    disabled,
  };
  return createElement('button', '', attributes, [leading, ...(keys.length > 0 ? [trailing] : [])]);
}

/** Keeps a menu inside the window; one that is larger begins at the edge. */
function clamped(start: number, size: number, available: number): string {
  return `${Math.round(Math.max(MARGIN, Math.min(start, available - size - MARGIN)))}px`;
}

function menuButtons(): HTMLButtonElement[] {
  return [...menu.querySelectorAll<HTMLButtonElement>('button:enabled')];
}

export function showFileActionMenu(
  entries: readonly MenuEntry[],
  { x, y, alignRight = false, owner, opener }: MenuPlace,
): void {
  closeFileActionMenu();
  hideUiTooltip();
  borrowFocus(menu, owner);
  state.openMenu = { items: entries.filter((entry) => entry !== null), opener };
  menu.replaceChildren(
    ...entries.map((entry) =>
      entry
        ? itemElement(entry)
        : createElement('div', 'file-action-menu-separator', { role: 'separator' }),
    ),
  );
  menu.hidden = false;
  opener?.setAttribute('aria-expanded', 'true');
  const { width, height } = menu.getBoundingClientRect();
  menu.style.left = clamped(alignRight ? x - width : x, width, window.innerWidth);
  menu.style.top = clamped(y, height, window.innerHeight);
  menuButtons()[0]?.focus({ preventScroll: true });
}

export function showMenuBelow(opener: HTMLElement, entries: readonly MenuEntry[]): void {
  const { right: x, bottom } = opener.getBoundingClientRect();
  const y = bottom + BELOW_BUTTON;
  showFileActionMenu(entries, { x, y, alignRight: true, owner: opener, opener });
}

export function closeFileActionMenu(): void {
  const { openMenu } = state;
  if (!openMenu) return;
  state.openMenu = null;
  menu.hidden = true;
  menu.replaceChildren();
  openMenu.opener?.setAttribute('aria-expanded', 'false');
  returnFocus(menu);
}

/** Does what an item of the open menu says; answers whether the menu offers it. */
export function chooseMenuItem(id: MenuItemId): boolean {
  const item = state.openMenu?.items.find((candidate) => candidate.id === id);
  if (!item || item.disabled) return false;
  // First, so that a dialog of the action gives the focus back to the same place.
  closeFileActionMenu();
  const run = async () => item.run();
  // What fails on the way has told the user already.
  run().catch(() => undefined);
  return true;
}

/** Chooses the item that shows the command's key; answers whether the open menu has one. */
export function chooseItemOfCommand(command: ShortcutAction['command']): boolean {
  const item = state.openMenu?.items.find(({ shortcuts }) =>
    shortcuts?.some(({ action }) => action?.command === command),
  );
  return item !== undefined && chooseMenuItem(item.id);
}

export function handleFileActionMenuClick({ target }: MouseEvent): void {
  const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
  const item = state.openMenu?.items.find(({ id }) => id === button?.dataset['fileAction']);
  if (item) chooseMenuItem(item.id);
}

export function handleFileActionMenuKeydown(event: KeyboardEvent): void {
  if (event.key === 'Escape') {
    event.stopPropagation();
    event.preventDefault();
    closeFileActionMenu();
    return;
  }
  const buttons = menuButtons();
  const position = buttons.findIndex((button) => button === document.activeElement);
  const places = new Map([
    ['ArrowDown', (position + 1) % buttons.length],
    ['ArrowUp', position <= 0 ? -1 : position - 1],
    ['Home', 0],
    ['End', -1],
  ]);
  const place = places.get(event.key);
  if (place === undefined) return;
  event.preventDefault();
  buttons.at(place)?.focus();
}
