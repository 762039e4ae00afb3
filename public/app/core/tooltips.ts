import { SIDEBAR_TABS } from '../../sidebar-navigation.js';
import { createElement } from './create-element.js';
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

export function setShortcutTooltip(
  element: HTMLElement,
  label: string,
  shortcut: string,
  options: Omit<TooltipOptions, 'shortcut'> = {},
): void {
  setUiTooltip(element, label, { ...options, shortcut: platformShortcutLabel(shortcut) });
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
    [elements.sidebarToggle, 'action.collapseSidebar', 'Command+B'],
    [elements.repositoryPanelToggle, 'repository.openPanel', 'Command+O'],
    [elements.historyBack, 'action.back', 'Command+['],
    [elements.historyForward, 'action.forward', 'Command+]'],
    [elements.treeFilter, 'search.filesTooltip', 'Command+K'],
    [elements.documentSearchPrevious, 'action.previousMatch', 'Shift+Enter'],
    [elements.documentSearchNext, 'action.nextMatch', 'Enter'],
    [elements.documentSearchClose, 'action.closeSearch', 'Escape'],
  ] as const;
  for (const [element, key, shortcut] of tooltips) setShortcutTooltip(element, t(key), shortcut);
  elements.repositoryPanelToggle.setAttribute('aria-keyshortcuts', 'Meta+O Control+O');
  setUiTooltip(elements.documentNew, t('action.newDocument'));

  for (const [index, tab] of SIDEBAR_TABS.entries()) {
    const button = sidebarTabButtons[index];
    if (!button) continue;
    setShortcutTooltip(button, t(`sidebar.${tab}`), `Option+${index + 1}`);
    button.setAttribute('aria-keyshortcuts', `Alt+${index + 1}`);
  }
  const panelKey = elements.repositoryPanelOpen.querySelector('kbd');
  if (panelKey) panelKey.textContent = platformShortcutLabel('Command+0');
  setShortcutButtonLabel(elements.copyShareLink, t('action.copyShareLink'), 'Command+Shift+L');
  for (const button of modeButtons) {
    const name = button.textContent?.trim() ?? '';
    setShortcutButtonLabel(button, name, `Command+${name.charAt(0)}`);
  }
  elements.treeFilter.placeholder = t('search.short', {
    shortcut: platformShortcutLabel('Command+K'),
  });
}
