import { elements } from '../core/elements.js';
import { scheduleWorkbenchSessionPersist } from '../core/session.js';
import { state } from '../core/state.js';
import { currentTreeItem, treeItemByPath } from './tree-focus.js';

const FEEDBACK_MS = 900;

/** Shows for a moment which row an operation made or changed. */
export function showTreeOperationFeedback(path: string, itemType?: 'file' | 'directory'): void {
  for (const row of elements.fileTree.querySelectorAll('.has-operation-feedback')) {
    row.classList.remove('has-operation-feedback');
  }
  requestAnimationFrame(() => {
    const row = treeItemByPath(path, itemType);
    row?.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
    row?.classList.add('has-operation-feedback');
    setTimeout(() => row?.classList.remove('has-operation-feedback'), FEEDBACK_MS);
  });
}

/** Before a row goes: the next session shall not look for it. Answers whether it had the focus. */
export function releaseTreeFocusForRemovedPath(path: string): boolean {
  const item = currentTreeItem();
  if (item?.dataset['treePath'] !== path) return false;
  item.blur();
  state.lastTreeFocus = null;
  scheduleWorkbenchSessionPersist();
  return true;
}
