import type { PublicWorktree } from '../../../src/types/repository-payloads.js';
import { createElement } from '../../create-element.js';
import { repositoryHeaderUsesWorktreeSelector } from '../../repository-panel.js';
import { elements } from '../core/elements.js';
import { borrowFocus, returnFocus } from '../core/kept-keys.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

const MENU_MARGIN = 12;
const MENU_GAP = 6;
const MENU_HEIGHTS = { least: 180, most: 420 } as const;

const { worktreeSwitcher, worktreeSwitcherToggle, worktreeSwitcherMenu } = elements;

export function currentWorktree(): PublicWorktree | null {
  return (
    state.worktrees.find(({ id }) => id === state.currentWorktreeId) ??
    state.worktrees.find(({ current }) => current) ??
    null
  );
}

function worktreeDisplayLabel({ name, primary }: PublicWorktree): string {
  const shown = name || t('worktree.defaultName');
  return primary ? shown : t('worktree.linkedName', { name: shown });
}

function worktreeBranchLabel({ branch, head }: PublicWorktree): string {
  return branch || t('worktree.detached', { head: head.slice(0, 7) || 'unknown' });
}

function worktreeOptionElement(worktree: PublicWorktree): HTMLButtonElement {
  const isCurrent = worktree === currentWorktree();
  return createElement(
    'button',
    'worktree-option',
    {
      type: 'button',
      role: 'option',
      'data-worktree-id': worktree.id,
      'aria-selected': String(isCurrent),
      disabled: !state.canSwitchWorktrees || !worktree.available,
    },
    [
      createElement('span', 'worktree-option-check', {}, [isCurrent ? '✓' : '']),
      createElement('span', 'worktree-option-copy', {}, [
        createElement('span', 'worktree-option-title', {}, [worktreeDisplayLabel(worktree)]),
        createElement('span', 'worktree-option-branch', {}, [worktreeBranchLabel(worktree)]),
        createElement('span', 'worktree-option-path', {}, [worktree.displayRoot || worktree.root]),
      ]),
    ],
  );
}

export function renderWorktreeSwitcher(): void {
  const current = currentWorktree();
  const isUsed = repositoryHeaderUsesWorktreeSelector({
    currentWorktree: current,
    worktreeCount: state.worktrees.length,
  });
  elements.repositoryTitle.hidden = isUsed;
  worktreeSwitcher.hidden = !isUsed;
  if (!isUsed || !current) {
    closeWorktreeSwitcher();
    return;
  }
  elements.worktreeCurrentName.textContent = worktreeDisplayLabel(current);
  elements.worktreeCurrentBranch.textContent = worktreeBranchLabel(current);
  worktreeSwitcherToggle.disabled = !state.canSwitchWorktrees;
  redrawList(worktreeSwitcherMenu, 'data-worktree-id', state.worktrees.map(worktreeOptionElement));
}

export function openWorktreeSwitcher(): void {
  borrowFocus(worktreeSwitcher, worktreeSwitcherToggle);
  worktreeSwitcherMenu.hidden = false;
  worktreeSwitcherToggle.setAttribute('aria-expanded', 'true');
  positionWorktreeSwitcherMenu();
}

export function closeWorktreeSwitcher(): void {
  worktreeSwitcherMenu.hidden = true;
  worktreeSwitcherToggle.setAttribute('aria-expanded', 'false');
  returnFocus(worktreeSwitcher);
}

const menuHeightIn = (space: number) =>
  Math.min(MENU_HEIGHTS.most, Math.max(MENU_HEIGHTS.least, space));

/** Below the button, or above it where there is more room. */
function menuPlacement(button: DOMRect): { readonly top: number; readonly maxHeight: number } {
  const top = button.bottom + MENU_GAP;
  const spaceBelow = window.innerHeight - top - MENU_MARGIN;
  if (spaceBelow >= MENU_HEIGHTS.least || button.top <= spaceBelow) {
    return { top, maxHeight: menuHeightIn(spaceBelow) };
  }
  const maxHeight = menuHeightIn(button.top - MENU_MARGIN - MENU_GAP);
  return { top: Math.max(MENU_MARGIN, button.top - maxHeight - MENU_GAP), maxHeight };
}

export function positionWorktreeSwitcherMenu(): void {
  if (worktreeSwitcherMenu.hidden) return;
  const button = worktreeSwitcherToggle.getBoundingClientRect();
  const place = (name: string, value: number) =>
    worktreeSwitcherMenu.style.setProperty(`--worktree-menu-${name}`, `${Math.round(value)}px`);
  // The least width has a say in how wide the menu is.
  place('min-width', button.width);
  const rightmost = window.innerWidth - worktreeSwitcherMenu.offsetWidth - MENU_MARGIN;
  const { top, maxHeight } = menuPlacement(button);
  place('left', Math.max(MENU_MARGIN, Math.min(button.left, rightmost)));
  place('top', top);
  place('max-height', maxHeight);
}
