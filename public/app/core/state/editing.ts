import type { LiveMarkdownLink, SourceEditor } from '../../../../src/types/source-editor.js';

export interface SaveProblem {
  /**
   * A file that changed on disk, or was taken back to an earlier text, waits for a person to choose;
   * anything else is tried again.
   */
  readonly kind: 'failed' | 'changed' | 'takenBack';
  readonly message: string;
}

/** What a person typed and the disk does not hold yet. */
export interface UnsavedText {
  /** Where it is saved; the address names repository, worktree and file. */
  readonly url: string;
  readonly path: string;
  /** As the editor has it, with line feeds only. */
  readonly text: string;
  /** The `sourceRevision` of its last change. */
  readonly revision: number;
  /** The text of the file that it was made from, as the disk holds it. */
  readonly base: {
    readonly source: string;
    readonly sourceHash: string;
    /** Its writer has compared the two, and chosen. */
    readonly isCompared?: boolean;
  };
  /** Hashes of the texts that saves without an answer may have brought to the disk. */
  readonly sentHashes: readonly string[];
  /** It may stay behind: its writer chose so, or the server keeps it as it is. */
  readonly isGivenUp: boolean;
  /** Its writer wants the file written anew that has gone. */
  readonly bringsBack: boolean;
  /** Why the last save did not reach the disk. */
  readonly problem: SaveProblem | null;
}

interface LiveEditPlace {
  /** Another one when lines come or go above it. */
  line: number;
  /** The whole line, to see whether somebody else changed it. */
  readonly lineText: string;
  /** As it was clicked; null, or no longer in the page, once it was drawn anew. */
  readonly element: HTMLElement | null;
}

/** What the open toolbar changes. */
export type LiveEditTarget = LiveEditPlace &
  (
    | { readonly kind: 'image' }
    | { readonly kind: 'link'; readonly link: LiveMarkdownLink }
    | { readonly kind: 'field'; readonly key: string; readonly value: string }
  );

export interface EditingState {
  /** Made for the first document that is edited, and kept for all others. */
  sourceEditor: SourceEditor | null;
  /** The document whose text the editor has. */
  editorPath: string;
  /** Which side of Source mode the page scrolls the other side after, until that has happened. */
  scrollSyncSource: 'source' | 'preview' | null;
  liveEditTarget: LiveEditTarget | null;
  /** Null when all that was typed is on disk. */
  unsavedText: UnsavedText | null;
  /** The desktop app takes the page away, and has its last words. */
  hasEditingEnded: boolean;
  /** The next save: soon after a change, later after a failure. */
  sourceSyncTimer: number | null;
  sourceWriteInFlight: boolean;
  /** As `performance.now` tells it, which nobody sets back. */
  lastSourceEditAt: number;
  /** Counts the changes of the text, so that work which began before one can tell. */
  sourceRevision: number;
}

export function editingState(): EditingState {
  return {
    sourceEditor: null,
    editorPath: '',
    scrollSyncSource: null,
    liveEditTarget: null,
    unsavedText: null,
    hasEditingEnded: false,
    sourceSyncTimer: null,
    sourceWriteInFlight: false,
    lastSourceEditAt: 0,
    sourceRevision: 0,
  };
}
