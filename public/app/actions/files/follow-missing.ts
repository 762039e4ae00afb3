// Agents and people at a terminal rename files too, and nobody tells the page.
import type { MovedDocumentPayload } from '../../../../src/types/documents.js';
import type { MovedFile } from '../../../../src/types/git.js';
import { currentDocumentRequest, isCurrentDocumentRequest } from '../../core/current-document.js';
import { apiUrl, requestJson } from '../../core/requests.js';
import { state } from '../../core/state.js';
import { focusActiveDocumentSurface } from '../../document/focus.js';
import { updateSourceSyncStatus } from '../../document/save-status.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { followMovedFiles } from './follow-rename.js';

async function goOnIn(file: MovedFile): Promise<void> {
  await followMovedFiles([file]);
  updateSourceSyncStatus();
  await refreshCurrentDocument();
}

/**
 * Looks where the shown document went when its file is missing. A text that only got another name takes
 * its writer along; where it is another one too, they are asked.
 */
export async function followMissingDocument(): Promise<void> {
  const request = currentDocumentRequest();
  const from = request?.path ?? '';
  const isMissing = () => state.goneFile === from && isCurrentDocumentRequest(request);
  if (!isMissing()) return;
  const savedHash = () =>
    state.unsavedText?.base.sourceHash ?? state.currentDocument?.sourceHash ?? '';
  const answer = await requestJson<MovedDocumentPayload>(
    apiUrl('/api/moved-document', { file: from, sourceHash: savedHash() }),
  );
  if (!isMissing()) return;
  const found = answer.ok ? answer.data.document : null;
  const file = found && { from, to: found.path };
  const { sentHashes = [] } = state.unsavedText ?? {};
  if (file && [savedHash(), ...sentHashes].includes(found.sourceHash)) {
    await goOnIn(file);
    return;
  }
  state.movedFile = found?.canEdit ? file : null;
  updateSourceSyncStatus();
}

export async function goOnInNewPlace(): Promise<void> {
  if (!state.movedFile) return;
  await goOnIn(state.movedFile);
  // The button that was pressed goes with the bar.
  focusActiveDocumentSurface();
}
