import { openDesktopAction } from '../core/desktop-action.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import {
  closeWorktreeSwitcher,
  currentWorktree,
  openWorktreeSwitcher,
} from '../repository/worktrees.js';
import { flushWorkbenchSessionPreference } from './leave-page.js';
import { loadWorktrees } from './refresh-repository.js';
import { mayLeaveDocument } from './writing/leave-document.js';

const { worktreeSwitcher, worktreeSwitcherToggle, worktreeSwitcherMenu } = elements;

export async function toggleWorktreeSwitcher(): Promise<void> {
  if (!worktreeSwitcherMenu.hidden) {
    closeWorktreeSwitcher();
    return;
  }
  await loadWorktrees();
  if (worktreeSwitcher.hidden || worktreeSwitcherToggle.disabled) return;
  openWorktreeSwitcher();
}

/** Another worktree is another page: the desktop shell opens it in this one's place. */
export async function chooseWorktree(id: string): Promise<void> {
  const worktree = state.worktrees.find((candidate) => candidate.id === id);
  closeWorktreeSwitcher();
  if (!worktree || worktree === currentWorktree() || !(await mayLeaveDocument())) return;
  flushWorkbenchSessionPreference();
  const query = new URLSearchParams({ path: worktree.root });
  openDesktopAction(`corvane://open-worktree?${query.toString()}`);
}
