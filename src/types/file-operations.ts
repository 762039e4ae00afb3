export interface DirectoryCreationResult {
  readonly path: string;
  /** The empty file that makes Git record the folder. */
  readonly markerPath: string;
  readonly name: string;
}

/** How many links and pictures in Markdown documents lead to a file, and in which documents. */
export interface ReferenceSummary {
  readonly referenceCount: number;
  readonly referenceFileCount: number;
  readonly referenceFiles: readonly string[];
}

/** A confirmation sends the fingerprint back; it stands for everything that was looked at. */
export interface FileRenamePreview extends ReferenceSummary {
  readonly path: string;
  readonly targetPath: string;
  readonly name: string;
  readonly fingerprint: string;
}

/** Why Git can bring a file's present content back, or why not. */
export type GitRecoverabilityReason = 'git' | 'untracked' | 'unstaged' | 'unknown';

interface DeletePreview extends ReferenceSummary {
  readonly path: string;
  readonly fingerprint: string;
  readonly recoverableByGit: boolean;
  readonly requiresUnrecoverableConfirmation: boolean;
}

interface FileDeletePreview extends DeletePreview {
  readonly kind: 'file';
  readonly recoverabilityReason: GitRecoverabilityReason;
}

interface DirectoryDeletePreview extends DeletePreview {
  readonly kind: 'directory';
  /** The folder holds the empty file that keeps it in Git, and nothing else. */
  readonly placeholderOnly: boolean;
}

export type PathDeletePreview = FileDeletePreview | DirectoryDeletePreview;
