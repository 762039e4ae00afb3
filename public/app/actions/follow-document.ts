import type { DocumentStatus } from '../../../src/types/documents.js';
import { currentDocumentRequest, isCurrentDocumentRequest } from '../core/current-document.js';
import { applyDocumentStatus, canEditCurrentDocument } from '../core/edit-right.js';
import { apiUrl, isFileMissing, requestJson } from '../core/requests.js';
import { startRounds } from '../core/rounds.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { followPictures } from '../document/changed-pictures.js';
import { updateSourceSyncStatus } from '../document/save-status.js';
import { currentWorktree } from '../repository/worktrees.js';
import { renderDocumentTabs } from '../tabs/tab-strip.js';
import { refreshCurrentDocument } from './refresh-document.js';
import { enforceCurrentRepoEditCapability } from './set-mode.js';
import { syncSourceToDisk } from './writing/save.js';

const STATUS_INTERVAL_MS = 2000;

const ignoreFailure = () => undefined;

export function resetStatusPolling(): void {
  if (state.statusTimer !== null) clearInterval(state.statusTimer);
  state.statusTimer = state.currentDocument ? startRounds(lookAtFiles, STATUS_INTERVAL_MS) : null;
}

/** Listens to the shown document, as long as the page is in sight: the browser has few connections. */
export function resetDocumentWatch(): void {
  state.watchStream?.close();
  state.watchStream = null;
  const path = state.currentDocument?.path;
  if (!path || document.hidden) return;
  const stream = new EventSource(apiUrl('/api/watch', { file: path }));
  stream.addEventListener('change', (event: MessageEvent<string>) => {
    if (stream === state.watchStream) handleWatchedDocumentChange(event).catch(ignoreFailure);
  });
  state.watchStream = stream;
}

export function handleWatchVisibilityChange(): void {
  resetDocumentWatch();
  if (!document.hidden) lookAtFiles().catch(ignoreFailure);
}

async function lookAtFiles(): Promise<void> {
  // The server had enough streams, and may have room by now.
  if (state.watchStream?.readyState === EventSource.CLOSED) resetDocumentWatch();
  await Promise.all([checkDocumentStatus(), followPictures()]);
}

/**
 * Takes over what a status tells of the repository; answers whether the document or its datasets are
 * others than those on the page.
 */
function applyStatus(status: DocumentStatus): boolean {
  applyDocumentStatus(status);
  enforceCurrentRepoEditCapability();
  const { sourceHash, dependencyHash } = state.currentDocument ?? {};
  return status.sourceHash !== sourceHash || status.dependencyHash !== dependencyHash;
}

/** A merge shows the text that it brought itself, and marks what is new in it. */
const isMerging = () => state.remoteSyncOperation === 'merge';

/** A text that could not be saved may fit now. */
async function followFile(): Promise<void> {
  await (state.unsavedText?.problem ? syncSourceToDisk() : refreshCurrentDocument());
}

async function handleWatchedDocumentChange(event: MessageEvent<string>): Promise<void> {
  const status: DocumentStatus = JSON.parse(event.data);
  const isChanged = applyStatus(status);
  if (isChanged && !isMerging()) await followFile();
}

/** What the reader sees of a deleted file stays, since it may be all that is left of it. */
export function markDocumentGone(isGone: boolean): void {
  const path = state.currentDocument?.path ?? '';
  if (isGone === (state.goneFile === path)) return;
  state.goneFile = isGone ? path : '';
  // Who can write it anew is told as long as they can.
  if (isGone && !canEditCurrentDocument()) showCopyToast(t('document.gone', { path }));
  updateSourceSyncStatus();
  renderDocumentTabs();
}

/** The answer to a merge or a sync tells where files have gone that others gave another name. */
function mayFilesMove(): boolean {
  const { remoteSyncOperation, isSharing } = state;
  return remoteSyncOperation === 'merge' || remoteSyncOperation === 'publish' || isSharing;
}

/** Agents and people at a terminal commit too, and then less of the document is unpublished. */
export async function followCommits(): Promise<void> {
  const { currentDocument, shownSinceCommit } = state;
  const isOutdated = shownSinceCommit !== (currentWorktree()?.head ?? '') && !isMerging();
  if (currentDocument?.kind === 'markdown' && isOutdated) await refreshCurrentDocument();
}

async function checkDocumentStatus(): Promise<void> {
  const request = currentDocumentRequest();
  if (!request) return;
  const { goneFile } = state;
  const url = apiUrl('/api/document-status', { file: request.path });
  const answer = await requestJson<DocumentStatus>(url);
  // The file may have been written anew meanwhile.
  if (!isCurrentDocumentRequest(request) || state.goneFile !== goneFile) return;
  if (answer.ok || !mayFilesMove()) markDocumentGone(!answer.ok && isFileMissing(answer));
  if (!answer.ok) return;
  const isChanged = applyStatus(answer.data);
  const isNewer = answer.data.mtimeMs > (state.currentDocument?.mtimeMs ?? 0);
  if ((isChanged || isNewer) && !isMerging()) await followFile();
}
