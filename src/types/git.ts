export type RepositoryChangeStatus =
  | 'untracked'
  | 'deleted'
  | 'added'
  | 'renamed'
  | 'copied'
  | 'modified';

/** One entry of Git's status. */
export interface RepositoryChange {
  readonly path: string;
  /** Where a renamed or copied file came from. */
  readonly oldPath?: string;
  readonly status: RepositoryChangeStatus;
  /** The two status letters as Git prints them. */
  readonly rawStatus: string;
}
