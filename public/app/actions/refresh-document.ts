import type { DocumentPayload } from '../../../src/types/documents.js';
import {
  currentDocumentRequest,
  documentUrl,
  isCurrentDocumentRequest,
} from '../core/current-document.js';
import { requestJson } from '../core/requests.js';
import { state } from '../core/state.js';
import { applyDocumentData } from './show-document.js';

/**
 * Shows the document as it is on disk now, where the reader left it. What somebody typed and the disk
 * does not hold is never replaced: saving it tells whether the file changed. An open table cell moves
 * along into the newer text.
 */
export async function refreshCurrentDocument({
  remoteMerge = false,
}: { readonly remoteMerge?: boolean } = {}): Promise<void> {
  const request = currentDocumentRequest();
  const revision = state.sourceRevision;
  if (!request || state.unsavedText) return;
  state.documentRefreshId += 1;
  const refreshId = state.documentRefreshId;
  const answer = await requestJson<DocumentPayload>(documentUrl(request.path));
  // A later refresh that was answered first knows better. One that is only under way does not count:
  // a long document would never be shown while others follow every few seconds.
  if (refreshId < state.shownRefreshId) return;
  if (!answer.ok || !isCurrentDocumentRequest(request, answer.data)) return;
  if (revision !== state.sourceRevision) return;
  state.shownRefreshId = refreshId;
  applyDocumentData(answer.data, { preserveScroll: true, highlightEditorChanges: remoteMerge });
}
