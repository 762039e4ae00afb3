/** The served worktree of one repository. */
export interface RepositoryInfo {
  /** Folder name of the primary worktree, the same for all worktrees of the repository. */
  readonly id: string;
  readonly name: string;
  readonly root: string;
  readonly defaultFile: string;
  /** Empty while HEAD is detached. */
  readonly branch: string;
  readonly detached: boolean;
  readonly head: string;
  readonly worktreeId: string;
  readonly worktreeName: string;
  readonly repositoryRoot: string;
  readonly commonDir: string;
  readonly githubBlobRoot: string | null;
}

export interface WorktreeInfo {
  readonly root: string;
  readonly name: string;
  readonly head: string;
  readonly branch: string;
  readonly detached: boolean;
  readonly bare: boolean;
  readonly locked: boolean;
  readonly prunable: boolean;
  readonly primary: boolean;
  readonly current: boolean;
  readonly id: string;
  readonly available: boolean;
}

/** Every answer of a write carries the branch it went to. */
export interface BranchStatePayload {
  readonly branch: string;
  /** HEAD was detached, and the write made a branch first. */
  readonly branchCreated: boolean;
}
