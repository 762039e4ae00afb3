import { createElement } from '../../create-element.js';
import { modeFromStorageValue } from '../../mode-preference.js';
import { SHORTCUTS } from '../../shortcut-commands.js';
import { normalizeSidebarTab } from '../../sidebar-navigation.js';
import { elements, modeButtons, sidebarTabButtons } from './elements.js';
import { t } from './start-values.js';
import { uiTooltip } from './ui-tooltip.js';

const MAC_SIGNS = new Map([
  ['Command', '⌘'],
  ['Shift', '⇧'],
  ['Control', '⌃'],
  ['Option', '⌥'],
]);
const OTHER_NAMES = new Map([
  ['Command', 'Ctrl'],
  ['Control', 'Ctrl'],
  ['Option', 'Alt'],
]);

export function hideUiTooltip(): void {
  uiTooltip.hide();
}

/** What is cut off of a row of the tree, as when the row gets the focus. */
export function showTreeItemTooltip(item: HTMLElement): void {
  uiTooltip.showFor('file-tree', item);
}

export function isMacPlatform(): boolean {
  return /Mac|iPhone|iPad|iPod/.test(navigator.platform);
}

/** A shortcut as the user's platform writes it. */
export function platformShortcutLabel(shortcut: string): string {
  const isMac = isMacPlatform();
  const names = isMac ? MAC_SIGNS : OTHER_NAMES;
  return shortcut
    .split('+')
    .map((key) => names.get(key) ?? key)
    .join(isMac ? '' : '+');
}

export function shortcutTooltip(label: string, shortcut: string): string {
  return `${label} (${platformShortcutLabel(shortcut)})`;
}

interface TooltipOptions {
  readonly shortcut?: string;
  readonly detail?: string;
  readonly placement?: string;
}

export function setUiTooltip(
  element: HTMLElement,
  label: string,
  { shortcut = '', detail = '', placement = '' }: TooltipOptions = {},
): void {
  const values = { '': label, '-shortcut': shortcut, '-detail': detail, '-placement': placement };
  // A disabled button gets no pointer events; its wrapper shows the hint in its place.
  const { parentElement } = element;
  const isWrapped = parentElement?.hasAttribute('data-ui-tooltip-anchor') ?? false;
  const targets = parentElement && isWrapped ? [element, parentElement] : [element];
  for (const target of targets) {
    for (const [suffix, value] of Object.entries(values)) {
      const name = `data-ui-tooltip${suffix}`;
      if (value.trim()) target.setAttribute(name, value.trim());
      else target.removeAttribute(name);
    }
    target.removeAttribute('title');
  }
}

export function setShortcutTooltip(element: HTMLElement, label: string, shortcut: string): void {
  setUiTooltip(element, label, { shortcut: platformShortcutLabel(shortcut) });
}

/** A text button that carries its key beside its label. */
function setShortcutButtonLabel(element: HTMLElement, label: string, shortcut: string): void {
  const key = platformShortcutLabel(shortcut);
  element.replaceChildren(
    label,
    createElement('span', 'button-shortcut', { 'aria-hidden': 'true' }, [key]),
  );
  element.setAttribute('aria-label', shortcutTooltip(label, shortcut));
}

/** The hints of the fixed controls. */
export function applyShortcutTooltips(): void {
  const tooltips = [
    [elements.sidebarToggle, 'action.collapseSidebar', SHORTCUTS.toggleSidebar],
    [elements.repositoryPanelToggle, 'repository.openPanel', SHORTCUTS.openRepository],
    [elements.historyBack, 'action.back', SHORTCUTS.back],
    [elements.historyForward, 'action.forward', SHORTCUTS.forward],
    [elements.treeFilter, 'search.filesTooltip', SHORTCUTS.focusSearch],
    [elements.documentSearchPrevious, 'action.previousMatch', { keys: 'Shift+Enter' }],
    [elements.documentSearchNext, 'action.nextMatch', { keys: 'Enter' }],
    [elements.documentSearchClose, 'action.closeSearch', { keys: 'Escape' }],
  ] as const;
  for (const [element, key, { keys }] of tooltips) setShortcutTooltip(element, t(key), keys);
  const panelKeys = ['Meta', 'Control'].map((name) =>
    SHORTCUTS.openRepository.keys.replace('Command', name),
  );
  elements.repositoryPanelToggle.setAttribute('aria-keyshortcuts', panelKeys.join(' '));
  setUiTooltip(elements.documentNew, t('action.newDocument'));

  const tabKeys = {
    all: SHORTCUTS.showAllView.keys,
    favorites: SHORTCUTS.showFavoritesView.keys,
    sync: SHORTCUTS.showSyncView.keys,
  };
  for (const button of sidebarTabButtons) {
    const tab = normalizeSidebarTab(button.dataset['sidebarTab']);
    setShortcutTooltip(button, t(`sidebar.${tab}`), tabKeys[tab]);
    button.setAttribute('aria-keyshortcuts', tabKeys[tab].replace('Option', 'Alt'));
  }
  const panelKey = elements.repositoryPanelOpen.querySelector('kbd');
  if (panelKey) panelKey.textContent = platformShortcutLabel(SHORTCUTS.openAnotherRepository.keys);
  setShortcutButtonLabel(
    elements.copyShareLink,
    t('action.copyShareLink'),
    SHORTCUTS.copyShareLink.keys,
  );
  for (const button of modeButtons) {
    const mode = modeFromStorageValue(button.dataset['mode']);
    setShortcutButtonLabel(button, button.textContent?.trim() ?? '', SHORTCUTS[mode].keys);
  }
  elements.treeFilter.placeholder = t('search.short', {
    shortcut: platformShortcutLabel(SHORTCUTS.focusSearch.keys),
  });
}
