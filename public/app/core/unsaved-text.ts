// The save record: what was typed last, and what of it the disk holds.
import type { DocumentWritePayload } from '../../../src/types/documents.js';
import { documentUrl } from './current-document.js';
import { state } from './state.js';
import type { SaveProblem, UnsavedText } from './state/editing.js';

/** Takes down a change of the shown document; it counts as unsaved from here on. */
export function recordEdit(text: string): void {
  const { currentDocument, unsavedText } = state;
  if (currentDocument?.kind !== 'markdown') return;
  const { path, source = '', sourceHash } = currentDocument;
  const earlier = unsavedText?.path === path ? unsavedText : null;
  state.sourceRevision += 1;
  state.lastSourceEditAt = Date.now();
  state.unsavedText = {
    url: earlier?.url ?? documentUrl(path),
    path,
    text,
    revision: state.sourceRevision,
    base: earlier?.base ?? { source, sourceHash },
    hashUnderWay: earlier?.hashUnderWay ?? null,
    problem: earlier?.problem ?? null,
  };
  state.currentDocument = { ...currentDocument, source: text };
}

/** The disk holds a text now. What was typed after it is still unsaved, and follows it. */
export function recordSave(
  { path, revision }: UnsavedText,
  source: string,
  { sourceHash, mtimeMs }: DocumentWritePayload,
): void {
  const { unsavedText: latest, currentDocument } = state;
  if (latest?.revision === revision) state.unsavedText = null;
  else if (latest) {
    state.unsavedText = {
      ...latest,
      base: { source, sourceHash },
      hashUnderWay: null,
      problem: null,
    };
  }
  if (currentDocument?.path === path) {
    state.currentDocument = { ...currentDocument, sourceHash, mtimeMs };
  }
}

export function recordSaveProblem(problem: SaveProblem): void {
  if (state.unsavedText) state.unsavedText = { ...state.unsavedText, hashUnderWay: null, problem };
}

export function recordSaveUnderWay(sourceHash: string): void {
  const { unsavedText, sourceWriteInFlight } = state;
  if (unsavedText && sourceWriteInFlight) {
    state.unsavedText = { ...unsavedText, hashUnderWay: sourceHash };
  }
}

/** Only for a person who chose it, or for a text that is found elsewhere. */
export function giveUpUnsavedText(): void {
  if (state.sourceSyncTimer !== null) clearTimeout(state.sourceSyncTimer);
  state.sourceSyncTimer = null;
  state.unsavedText = null;
}

/** A person has seen what the file holds now, and the next save may replace it. */
export function acceptFileText(base: UnsavedText['base']): void {
  if (state.unsavedText) state.unsavedText = { ...state.unsavedText, base };
}
