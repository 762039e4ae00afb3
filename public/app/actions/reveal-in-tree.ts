import { treeAncestorDirectories } from '../../tree-state.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { openTreeDirectories } from '../sidebar/directory-states.js';
import { treeItemByPath } from '../sidebar/tree-focus.js';
import { renderTree } from '../sidebar/tree.js';
import { setSidebarCollapsed } from './arrange-panes.js';
import { setSidebarTab } from './choose-view.js';

/** Shows a file's row among all files, whatever the sidebar shows now. */
export function revealFileInTree(path: string): void {
  if (state.sidebarCollapsed) setSidebarCollapsed(false);
  setSidebarTab('all');
  openTreeDirectories(treeAncestorDirectories(path));
  renderTree();
  requestAnimationFrame(() => {
    const row = treeItemByPath(path, 'file');
    if (!row) {
      showCopyToast(t('toast.notInTree'));
      return;
    }
    row.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
    row.focus({ preventScroll: true });
  });
}
