import type { DocumentPayload } from '../../../src/types/documents.js';
import {
  currentDocumentRequest,
  documentUrl,
  isCurrentDocumentRequest,
} from '../core/current-document.js';
import { untilNothingIsPressed } from '../core/pressed.js';
import { requestJson } from '../core/requests.js';
import { state } from '../core/state.js';
import { applyDocumentData } from './show-document.js';

/** Counts the refreshes, so that the answer to an older one is dropped. */
let refreshCount = 0;

interface RefreshOptions {
  readonly remoteMerge?: boolean;
}

let latestRefresh: Promise<void> = Promise.resolve();

/**
 * Shows the document as it is on disk now, where the reader left it. What somebody typed and the disk
 * does not hold is never replaced: saving it tells whether the file changed. An open table cell moves
 * along into the newer text.
 */
export function refreshCurrentDocument(options: RefreshOptions = {}): Promise<void> {
  latestRefresh = refresh(options);
  return latestRefresh;
}

async function refresh({ remoteMerge = false }: RefreshOptions): Promise<void> {
  const request = currentDocumentRequest();
  const revision = state.sourceRevision;
  if (!request || state.unsavedText) return;
  refreshCount += 1;
  const refreshId = refreshCount;
  const answer = await requestJson<DocumentPayload>(documentUrl(request.path));
  // To read a long answer takes a while, and to show it too: keys come in between.
  await new Promise((resolve) => setTimeout(resolve));
  await untilNothingIsPressed();
  // A later refresh knows better: who waits for this one waits for that.
  if (refreshId !== refreshCount) return latestRefresh;
  if (!answer.ok || !isCurrentDocumentRequest(request, answer.data)) return;
  if (revision !== state.sourceRevision) return;
  applyDocumentData(answer.data, { highlightEditorChanges: remoteMerge });
}
