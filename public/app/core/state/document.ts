import type { DocumentPayload } from '../../../../src/types/documents.js';
import type { MovedFile } from '../../../../src/types/git.js';
import type { ViewMode } from '../../../../src/types/preferences.js';
import type { TextRange } from '../../../../src/types/source-lines.js';
import { type DocumentChangeModel, emptyDocumentChangeModel } from '../../../document-changes.js';
import { readModePreference } from '../../../mode-preference.js';
import type { OutlineItem } from '../../../outline.js';
import type { StartValues } from '../start-values.js';

/** A match in the source, or with its `range` in the rendered document. */
interface DocumentMatch extends TextRange {
  readonly range?: StaticRange;
}

/**
 * An element of the document, some of its text, or the document itself, and how far it stands below the
 * upper edge.
 */
export interface Place {
  readonly element: Element | Range;
  readonly distance: number;
}

export interface DocumentState {
  /** The one that is shown: to its file alone the text is saved. */
  currentDocument: DocumentPayload | null;
  /** The commit that was the last one when the document was shown; its changes are told since then. */
  shownSinceCommit: string;
  /** The file that was last found missing on disk; empty again once it is there. */
  goneFile: string;
  /** Where a missing document seems to go on, with a text that others changed too. */
  movedFile: MovedFile | null;
  /**
   * What the keys wait for: the document that was asked for, one that is made and has no name yet, or
   * the end of the words that were meant for one that does not come.
   */
  awaited: 'document' | 'new document' | 'pause' | null;
  /** Counts the loads, so that the answer to an older one is dropped. */
  documentNavigationRequestId: number;
  /** Counts how often pictures of an open document were found to be others. */
  pictureChanges: number;
  mode: ViewMode;
  /** What of the shown document is unpublished. */
  documentChangeModel: DocumentChangeModel;
  showDeletedChanges: boolean;
  outlineItems: readonly OutlineItem[];
  selectedLines: ReadonlySet<number>;
  /** The line that a range selection extends from. */
  selectionAnchor: number | null;
  /** The line numbers that show the selection, from top to bottom; blank lines have none. */
  selectedLineButtons: readonly HTMLElement[];
  /** Which parts of the shown file's preview somebody opened or closed, by the keys that lead there. */
  openedParts: Map<string, boolean>;
  /** How many records of a JSON Lines file the page shows. */
  shownRecords: number;
  selectionPopoverFrame: number | null;
  /** Where the document is kept while it still grows. */
  heldPlace: Place | null;
  /** What the reader was last led to: Tab goes on from there. */
  tabStart: ChildNode | null;
  /** As typed; it stays when the find bar closes. */
  documentSearchQuery: string;
  documentSearchMatches: readonly DocumentMatch[];
  /** The current match; -1 without one. */
  documentSearchIndex: number;
  documentSearchReturnFocus: Element | null;
  /** The current search is counted. */
  documentSearchTelemetryActive: boolean;
  statusTimer: number | null;
  watchStream: EventSource | null;
}

export function documentState({ canEdit, desktopPreferences }: StartValues): DocumentState {
  const savedMode = readModePreference({ preferences: desktopPreferences });
  return {
    currentDocument: null,
    shownSinceCommit: '',
    goneFile: '',
    movedFile: null,
    awaited: null,
    documentNavigationRequestId: 0,
    pictureChanges: 0,
    mode: canEdit ? savedMode : 'preview',
    documentChangeModel: emptyDocumentChangeModel(),
    showDeletedChanges: false,
    outlineItems: [],
    selectedLines: new Set(),
    selectionAnchor: null,
    selectedLineButtons: [],
    openedParts: new Map(),
    shownRecords: 0,
    selectionPopoverFrame: null,
    heldPlace: null,
    tabStart: null,
    documentSearchQuery: '',
    documentSearchMatches: [],
    documentSearchIndex: -1,
    documentSearchReturnFocus: null,
    documentSearchTelemetryActive: false,
    statusTimer: null,
    watchStream: null,
  };
}
