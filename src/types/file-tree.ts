import type { NamedFileKind } from './files.js';

export type TreeFileKind =
  | NamedFileKind
  | 'submodule'
  | 'symlink'
  | 'placeholder'
  | 'unknown'
  | 'readonly';

export interface TreeFile {
  readonly type: 'file';
  readonly name: string;
  readonly path: string;
  readonly kind: TreeFileKind;
  readonly title?: string;
  /** An empty ".gitkeep", which only keeps its folder. */
  readonly placeholder?: true;
  /** A changed file that the worktree no longer holds. */
  readonly missing?: true;
}

/** Its path is that of the names from the root; only copies outside their place carry it. */
export interface TreeDirectory {
  readonly type: 'directory';
  readonly name: string;
  readonly children: readonly FileTreeNode[];
  readonly path?: string;
  /** Its only child is a placeholder file. */
  readonly placeholderOnly?: true;
}

export type FileTreeNode = TreeFile | TreeDirectory;
