/** A place in a document, as a tab's history remembers it. */
export interface DocumentLocation {
  readonly path: string;
  /** Empty, or a heading or line anchor with its "#". */
  readonly hash: string;
  readonly scrollTop: number;
}

export interface DocumentHistory {
  /** Oldest first; never empty. */
  readonly entries: readonly DocumentLocation[];
  readonly index: number;
}

/** A stored tab. Older ones were a path only. */
export interface SessionTab {
  readonly id?: string;
  readonly path: string;
  readonly history?: DocumentHistory;
}

export interface TreeFocus {
  readonly itemType: 'file' | 'directory';
  readonly path: string;
}

/** What the workbench remembers of one worktree between visits. */
export interface WorkbenchSession {
  readonly tabs?: readonly SessionTab[];
  readonly activeTabId?: string;
  readonly activeTabPath: string;
  readonly treeScrollTop?: number;
  readonly treeFocus?: TreeFocus;
}

export type WorkbenchSessions = Readonly<Record<string, WorkbenchSession>>;
