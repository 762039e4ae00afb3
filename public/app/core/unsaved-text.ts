// The save record: what was typed last, and what of it the disk holds.
import type { DocumentWritePayload } from '../../../src/types/documents.js';
import { withLineFeeds } from '../../document-changes.js';
import { documentUrl } from './current-document.js';
import { state } from './state.js';
import type { SaveProblem, UnsavedText } from './state/editing.js';

/** Takes down a change of the shown document; it counts as unsaved from here on. */
export function recordEdit(text: string): void {
  const { currentDocument, unsavedText } = state;
  if (currentDocument?.kind !== 'markdown' || state.hasEditingEnded) return;
  const { path, source = '', sourceHash } = currentDocument;
  state.sourceRevision += 1;
  state.lastSourceEditAt = performance.now();
  const earlier: UnsavedText =
    unsavedText?.path === path
      ? unsavedText
      : {
          url: documentUrl(path),
          path,
          text,
          revision: 0,
          base: { source, sourceHash },
          sentHashes: [],
          isGivenUp: false,
          bringsBack: false,
          problem: null,
        };
  state.unsavedText = { ...earlier, text, revision: state.sourceRevision, isGivenUp: false };
  state.currentDocument = { ...currentDocument, source: text };
}

/** Adds to the record what has been found out, unless another document is written by now. */
function amend({ path }: Pick<UnsavedText, 'path'>, changes: Partial<UnsavedText>): void {
  const { unsavedText } = state;
  if (unsavedText?.path === path) state.unsavedText = { ...unsavedText, ...changes };
}

export function recordSaveUnderWay(saved: UnsavedText, hash: string): void {
  const earlier = state.unsavedText?.sentHashes.filter((sent) => sent !== hash) ?? [];
  if (state.sourceWriteInFlight) amend(saved, { sentHashes: [...earlier, hash] });
}

export function recordSaveProblem(saved: UnsavedText, problem: SaveProblem): void {
  amend(saved, { problem });
}

/** The shown text may be nowhere else: all of it counts as unsaved, also what was saved before. */
function recordShownText(changes: Partial<UnsavedText>): void {
  const { currentDocument } = state;
  if (currentDocument?.kind !== 'markdown') return;
  recordEdit(withLineFeeds(currentDocument.source ?? ''));
  amend(currentDocument, changes);
}

/** Others took the shown words out of the file, which holds an earlier text again. */
export function recordTakenBack(): void {
  recordShownText({ isGivenUp: true, problem: { kind: 'takenBack', message: '' } });
}

/** Its writer wants the file back that has gone. */
export function bringFileBack(): void {
  recordShownText({ bringsBack: true });
}

/** The disk holds a text now. What was typed after it is still unsaved, and follows it. */
export function recordSave(
  saved: UnsavedText,
  source: string,
  { sourceHash }: DocumentWritePayload,
): void {
  const base = { source, sourceHash };
  amend(saved, { base, problem: null, sentHashes: [], bringsBack: false });
  if (state.unsavedText?.revision === saved.revision) state.unsavedText = null;
  const { currentDocument } = state;
  if (currentDocument?.path === saved.path) {
    // What is typed next is made from the file's text, with its line breaks. The time stays until the
    // file is read again: should that fail, the next look at it makes up.
    const shown = state.unsavedText ? currentDocument : { ...currentDocument, source };
    state.currentDocument = { ...shown, sourceHash };
  }
}

/** A person has seen what the file holds now, and the next save may replace it. */
export function acceptFileText(saved: UnsavedText, base: UnsavedText['base']): void {
  amend(saved, { base });
}

/** A person leaves without the text. It stays until another document is there. */
export function giveUpUnsavedText(): void {
  if (state.unsavedText) state.unsavedText = { ...state.unsavedText, isGivenUp: true };
}

/** The page goes: nothing counts as unsaved from here on. */
export function endEditing(): void {
  state.hasEditingEnded = true;
  state.unsavedText = null;
}

/** Before another text is shown; one that is not given up is still to be saved. */
export function dropGivenUpText(): void {
  if (state.unsavedText?.isGivenUp) state.unsavedText = null;
}

/** The file of the shown document has another name from here on. */
export function moveShownDocument(fromPath: string, toPath: string): void {
  const { currentDocument, unsavedText } = state;
  if (currentDocument?.path !== fromPath) return;
  state.currentDocument = { ...currentDocument, path: toPath };
  state.editorPath = toPath;
  state.sourceEditor?.keepDocument();
  if (state.goneFile === fromPath) state.goneFile = '';
  if (unsavedText?.path !== fromPath) return;
  state.unsavedText = { ...unsavedText, path: toPath, url: documentUrl(toPath) };
}
