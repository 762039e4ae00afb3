import type { FileTreeNode } from '../../../../src/types/file-tree.js';
import type { RepositoryChange } from '../../../../src/types/git.js';
import type {
  PublicRepository,
  PublicWorktree,
} from '../../../../src/types/repository-payloads.js';
import type { RepositoryPanelItem } from '../../../repository-panel.js';
import type { StartValues } from '../start-values.js';

export interface RepositoryState {
  currentRepo: string;
  /** The scope of sessions, folder states, favorites and remote checks. */
  currentWorktreeId: string;
  repositories: readonly PublicRepository[];
  worktrees: readonly PublicWorktree[];
  canSwitchWorktrees: boolean;
  /** The page's own right to edit, as the server granted it. */
  readonly canEdit: boolean;
  /** The latest answer about the repository's edit right. */
  currentRepoCanEdit: boolean;
  currentRepoBranch: string;
  currentRepoDetached: boolean;
  tree: readonly FileTreeNode[];
  treeTimer: number | null;
  gitChanges: readonly RepositoryChange[];
  gitStatusTimer: number | null;
  /** The panel's, in the order of the desktop app; empty while it is closed. */
  repositoryPanelItems: readonly RepositoryPanelItem[];
  repositoryPanelSelectedId: string;
}

export function repositoryState({ repoId, worktreeId, canEdit }: StartValues): RepositoryState {
  return {
    currentRepo: repoId,
    currentWorktreeId: worktreeId,
    repositories: [],
    worktrees: [],
    canSwitchWorktrees: false,
    canEdit,
    currentRepoCanEdit: canEdit,
    currentRepoBranch: 'main',
    currentRepoDetached: false,
    tree: [],
    treeTimer: null,
    gitChanges: [],
    gitStatusTimer: null,
    repositoryPanelItems: [],
    repositoryPanelSelectedId: '',
  };
}
