import type { FileTreeNode } from './file-tree.js';
import type { FrontmatterFacets } from './frontmatter.js';
import type { RepositoryInfo, WorktreeInfo } from './repository.js';

/** The repository as the page sees it. */
export interface PublicRepository extends Pick<
  RepositoryInfo,
  | 'id'
  | 'name'
  | 'defaultFile'
  | 'branch'
  | 'detached'
  | 'worktreeId'
  | 'worktreeName'
  | 'githubBlobRoot'
> {
  readonly canEdit: boolean;
}

export interface RepositoryListPayload {
  readonly currentRepo: string;
  readonly repositories: readonly PublicRepository[];
  readonly branch: string;
  readonly canEdit: boolean;
}

export interface PublicWorktree extends Omit<WorktreeInfo, 'bare'> {
  /** With the home folder written as "~". */
  readonly displayRoot: string;
}

export interface WorktreeListPayload {
  readonly repository: string;
  readonly currentWorktreeId: string;
  /** Only the desktop app can open another worktree. */
  readonly canSwitch: boolean;
  readonly worktrees: readonly PublicWorktree[];
}

/** The fields that every answer about the repository begins with. */
export interface RepositoryStatePayload {
  readonly repo: string;
  readonly branch: string;
  readonly detached: boolean;
  readonly canEdit: boolean;
}

export interface FileTreePayload extends RepositoryStatePayload {
  readonly frontmatterAllowedKeys: readonly string[];
  readonly tree: readonly FileTreeNode[];
}

export interface FrontmatterFacetsPayload extends RepositoryStatePayload, FrontmatterFacets {}
