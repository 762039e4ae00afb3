// What opens over the page closes with Escape, one at a time, and with a click beside it.
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { clearLineSelection } from '../actions/select-lines.js';
import { hideFrontmatterFilterPopover } from '../sidebar/frontmatter-filters.js';
import { closeWorktreeSwitcher } from '../repository/worktrees.js';

const isInside = (element: HTMLElement, target: EventTarget | null): boolean =>
  target instanceof Node && element.contains(target);

export function handleDocumentKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  if (!elements.worktreeSwitcherMenu.hidden) {
    event.preventDefault();
    closeWorktreeSwitcher();
    elements.worktreeSwitcherToggle.focus();
  } else if (!elements.frontmatterFilterPopover.hidden) {
    event.preventDefault();
    hideFrontmatterFilterPopover();
    elements.frontmatterFilterToggle.focus();
  } else if (state.selectedLines.size > 0 && !isInside(elements.appDialog, event.target)) {
    event.preventDefault();
    clearLineSelection();
  }
}

export function handleDocumentChromeClick(event: MouseEvent): void {
  // The clicked button may have gone by now.
  const path = event.composedPath();
  if (!path.includes(elements.treeControls)) hideFrontmatterFilterPopover();
  if (elements.worktreeSwitcherMenu.hidden || path.includes(elements.worktreeSwitcher)) return;
  closeWorktreeSwitcher();
}
