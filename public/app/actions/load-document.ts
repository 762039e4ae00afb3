import type { DocumentPayload } from '../../../src/types/documents.js';
import type { DocumentLocation } from '../../../src/types/workbench-session.js';
import { updateActiveDocumentTabLocation } from '../../document-tabs.js';
import {
  beginDocumentNavigation,
  documentUrl,
  isDocumentAwaited,
  replaceCurrentDocumentUrl,
} from '../core/current-document.js';
import { applyRepositoryStatus, repositoryById } from '../core/edit-right.js';
import { elements } from '../core/elements.js';
import { untilNobodyIsDisturbed } from '../core/page-cover.js';
import { type ApiAnswer, type ApiRefusal, noAnswer, requestJson } from '../core/requests.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import {
  type EarlyKeys,
  latestKeys,
  leaveShownText,
  writeEarlyKeys,
} from '../document/early-keys.js';
import { restUntil } from '../document/gradual-layout.js';
import { ensureSourceEditor } from '../editing/editor-host.js';
import { renderRepositoryHeader } from '../repository/status.js';
import { markCurrentFile } from '../sidebar/tree.js';
import { applyDocumentTabState, currentTabStrip } from '../tabs/tab-state.js';
import { markDocumentGone, resetDocumentWatch, resetStatusPolling } from './follow-document.js';
import { applyDocumentData } from './show-document.js';
import { endTabStep, returnToShownDocument } from './step-tabs.js';
import { mayLeaveDocument } from './writing/leave-document.js';
import { offerWords } from './writing/offer-words.js';

export interface LoadOptions {
  readonly applySavedMode?: boolean;
  /** Makes a new document ready for the words that were typed for it. */
  readonly prepare?: (() => Promise<void>) | undefined;
}

interface Load {
  readonly keys: EarlyKeys;
  /** When the words stand in their documents that were typed for earlier ones. */
  readonly turn: Promise<unknown>;
  readonly end: Promise<unknown>;
}

let latestLoad: Load = {
  keys: latestKeys(),
  turn: Promise.resolve(),
  end: Promise.resolve(),
};

/**
 * Saves what is left behind, and asks for the document. Null when somebody stays with what they write, or
 * has asked for another one since.
 */
async function requestDocument(
  path: string,
  askedAt: number,
  isWanted: () => boolean,
): Promise<ApiAnswer<DocumentPayload> | null> {
  if (!isWanted()) return null;
  const mayLeave = await mayLeaveDocument(askedAt);
  if (!mayLeave || !isWanted()) return null;
  const revision = state.sourceRevision;
  const request = requestJson<DocumentPayload>(documentUrl(path));
  const answer = await restUntil(request.catch(noAnswer(t('error.noServer'))));
  if (!isWanted()) return null;
  if (!answer.ok) return answer;
  if (answer.data.repo !== state.currentRepo) return null;
  // Whoever has gone back into the old text stays there until they pause.
  const isBack = isDocumentAwaited() && elements.sourceEditor.contains(document.activeElement);
  if (isBack) await untilNobodyIsDisturbed(askedAt);
  const mayLeaveNow = await mayLeaveDocument(askedAt);
  if (!mayLeaveNow || !isWanted()) return null;
  // Somebody has written on, and the answer may be an older text of the same document.
  if (revision !== state.sourceRevision) return requestDocument(path, askedAt, isWanted);
  return answer;
}

function showLoadedDocument(
  documentData: DocumentPayload,
  location: DocumentLocation,
  applySavedMode: boolean,
): void {
  const repository = repositoryById(documentData.repo);
  if (repository) {
    renderRepositoryHeader(repository);
    applyRepositoryStatus(repository);
  }
  applyDocumentData(documentData, { location, applySavedMode });
  // It may have been missing when it was last looked at.
  markDocumentGone(false);
  markCurrentFile();
  resetStatusPolling();
  resetDocumentWatch();
}

async function load(
  location: DocumentLocation,
  { prepare, applySavedMode = false }: LoadOptions,
  { keys, turn }: Omit<Load, 'end'>,
): Promise<'shown' | ApiRefusal | null> {
  const askedAt = performance.now();
  const requestId = beginDocumentNavigation();
  const isLatest = () => requestId === state.documentNavigationRequestId;
  state.awaited = prepare ? 'new document' : 'document';
  leaveShownText();
  replaceCurrentDocumentUrl();
  await turn;
  // Words that were typed for it go there, whatever was asked for since.
  const isWanted = () => isLatest() || keys.text !== '';
  const answer = await requestDocument(location.path, askedAt, isWanted);
  if (!answer?.ok) {
    if (isLatest()) state.awaited = null;
    void offerWords(keys, askedAt);
    if (!isLatest()) return null;
    if (!answer) returnToShownDocument();
    return answer;
  }
  if (isLatest()) {
    endTabStep();
    // The tab spells the path as the server does, also where a link spelled it otherwise.
    const { path } = answer.data;
    applyDocumentTabState(
      updateActiveDocumentTabLocation({ ...currentTabStrip(), location: { path } }),
    );
  }
  showLoadedDocument(answer.data, location, applySavedMode);
  leaveShownText();
  await prepare?.();
  if (keys.text !== '') await ensureSourceEditor().catch(() => void offerWords(keys, askedAt));
  if (isLatest()) state.awaited = null;
  writeEarlyKeys(keys);
  return isLatest() ? 'shown' : null;
}

/** Waits until words stand in their documents that were typed for others than the one asked for last. */
export function untilEarlierWordsAreWritten(): Promise<unknown> {
  const { keys, turn, end } = latestLoad;
  return keys !== latestKeys() && keys.text !== '' ? end : turn;
}

/**
 * Shows a document and writes what is typed for it meanwhile; else answers why that cannot be. Null when
 * its reader is elsewhere by then, or stays where they write.
 */
export function loadDocument(
  location: DocumentLocation,
  options: LoadOptions,
): ReturnType<typeof load> {
  const keys = latestKeys();
  const turn = untilEarlierWordsAreWritten();
  const end = load(location, options, { keys, turn });
  latestLoad = { keys, turn, end };
  return end;
}
