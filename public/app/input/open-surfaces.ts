// What opens over the page closes with Escape, one at a time, and with a click beside it.
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { clearLineSelection } from '../actions/select-lines.js';
import { closeWorktreeSwitcher } from '../repository/worktrees.js';

const isInside = (element: HTMLElement, target: EventTarget | null): boolean =>
  target instanceof Node && element.contains(target);

export function handleDocumentKeydown(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  if (!elements.worktreeSwitcherMenu.hidden) {
    event.preventDefault();
    closeWorktreeSwitcher();
    elements.worktreeSwitcherToggle.focus();
  } else if (state.selectedLines.size > 0 && !isInside(elements.appDialog, event.target)) {
    event.preventDefault();
    clearLineSelection();
  }
}

export function handleDocumentChromeClick({ target }: MouseEvent): void {
  if (elements.worktreeSwitcherMenu.hidden || isInside(elements.worktreeSwitcher, target)) return;
  closeWorktreeSwitcher();
}
