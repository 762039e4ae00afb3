// Brings in what others have published, without a commit and without disturbing who writes: first the
// server proves that it fits, then it is applied when the moment is right.
import type {
  AppliedRemoteMerge,
  NoRemoteMerge,
  PreparedRemoteMerge,
} from '../../../../src/types/git.js';
import {
  automaticRemoteMergeDelayMs,
  automaticRemoteMergeFailureIsBlocking,
  automaticRemoteMergeShouldWaitForEditor,
} from '../../../git-sync-ui.js';
import { remoteRecordAfter } from '../../../remote-record.js';
import { AUTOMATIC_REMOTE_MERGE_IDLE_MS } from '../../core/page-cover.js';
import { noteReturnToPage, untilNothingIsPressed } from '../../core/pressed.js';
import {
  currentRemoteAutoMergeKey,
  currentRemoteSyncDecision,
  isEditorMode,
} from '../../core/remote-sync.js';
import { apiUrl, postJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import type { PreparedMerge } from '../../core/state/git.js';
import { showCopyToast } from '../../core/toast.js';
import { renderGitChangeToolbar } from '../../git/change-toolbar.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { loadGitStatus, loadTree } from '../refresh-repository.js';
import { flushPendingSourceSync } from '../writing/save.js';
import { postWorkflow, runGitOperation, type WorkflowFailure } from './git-workflow.js';
import { whileMergeLocked } from './merge-lock.js';
import { clearRemoteAutoMergeFailure, reconcileRemoteAutoMergeFailure } from './merge-markers.js';

/** The text whose writer has asked for what others did: until they write on, it may change. */
let awaitingRevision = -1;

function clearAutomaticRemoteMergeTimer(): void {
  if (state.remoteSyncAutoMergeTimer !== null) clearTimeout(state.remoteSyncAutoMergeTimer);
  state.remoteSyncAutoMergeTimer = null;
}

/** Tries again later, if the remote is still the same by then. */
function scheduleAutomaticRemoteMerge(delayMs = AUTOMATIC_REMOTE_MERGE_IDLE_MS): void {
  const key = currentRemoteAutoMergeKey();
  if (key === '') return;
  clearAutomaticRemoteMergeTimer();
  state.remoteSyncAutoMergeTimer = window.setTimeout(() => {
    state.remoteSyncAutoMergeTimer = null;
    if (key === currentRemoteAutoMergeKey()) void prepareAutomaticRemoteMerge();
  }, delayMs);
}

/** The server drops a preparation by itself after a minute, so nobody waits for this. */
function cancelRemoteMergePreparationToken(preparationToken: string): void {
  const url = apiUrl('/api/git-cancel-prepared-remote-merge');
  postJson(url, { preparationToken }).catch(() => undefined);
}

export function discardPreparedAutomaticRemoteMerge(): void {
  const { remoteSyncPreparedMerge: held } = state;
  clearAutomaticRemoteMergeTimer();
  if (!held) return;
  state.remoteSyncPreparedMerge = null;
  state.remoteSyncAutoMergeDeferredKey = '';
  cancelRemoteMergePreparationToken(held.token);
  renderGitChangeToolbar();
}

function isShownDocumentAmong(files: readonly string[]): boolean {
  return files.includes(state.currentDocument?.path ?? '');
}

/** Tells that a merge waits for the writer, where it would change their document. */
function markAutomaticRemoteMergeDeferred(key: string, incomingFiles: readonly string[]): void {
  if (isEditorMode() && isShownDocumentAmong(incomingFiles)) {
    state.remoteSyncAutoMergeDeferredKey = key;
  }
  renderGitChangeToolbar();
}

/** A merge that was prepared before a key press does not know of it. */
export function postponeRemoteMergeForEdit(): void {
  const { remoteSyncPreparedMerge: held } = state;
  if (!held) return;
  discardPreparedAutomaticRemoteMerge();
  markAutomaticRemoteMergeDeferred(held.key, held.incomingFiles);
  scheduleAutomaticRemoteMerge();
}

export async function handleRemoteMergeFailure(
  failure: WorkflowFailure,
  key: string,
): Promise<void> {
  if (automaticRemoteMergeFailureIsBlocking(failure)) {
    state.remoteSyncAutoMergeBlockedKey = key;
    // It no longer happens by itself when the writer leaves.
    state.remoteSyncAutoMergeDeferredKey = '';
  } else {
    scheduleAutomaticRemoteMerge();
  }
  reconcileRemoteAutoMergeFailure();
  await loadGitStatus();
}

/** One attempt: save, let the server try it out, and apply it. Never fails. */
export async function prepareAutomaticRemoteMerge(): Promise<void> {
  await untilNothingIsPressed();
  if (!currentRemoteSyncDecision().shouldAutoMerge) return;
  const key = currentRemoteAutoMergeKey();
  if (state.remoteSyncPreparedMerge?.key === key) {
    await applyPreparedAutomaticRemoteMerge();
    return;
  }
  discardPreparedAutomaticRemoteMerge();
  const pause = automaticRemoteMergeDelayMs({
    editing: isEditorMode(),
    lastEditAt: state.lastSourceEditAt,
    // A clock that is set back by an hour would make it wait so long.
    now: performance.now(),
    idleMs: AUTOMATIC_REMOTE_MERGE_IDLE_MS,
  });
  if (pause > 0) {
    scheduleAutomaticRemoteMerge(pause);
    return;
  }
  try {
    state.remoteSyncPreparedMerge = await runGitOperation('prepare', (isCurrent) =>
      prepareMerge(key, isCurrent),
    );
  } catch {
    scheduleAutomaticRemoteMerge();
  }
  await applyPreparedAutomaticRemoteMerge();
}

async function prepareMerge(key: string, isCurrent: () => boolean): Promise<PreparedMerge | null> {
  const { head, remoteCommit, incomingFiles } = state.remoteSync;
  await flushPendingSourceSync({ leavesOpenCell: true });
  const { sourceRevision } = state;
  await loadGitStatus();
  if (!isCurrent()) return null;
  const answer = await postWorkflow<PreparedRemoteMerge | NoRemoteMerge>(
    '/api/git-prepare-remote-merge',
    {
      allowLocalChanges: true,
      refresh: false,
      expectedHead: head,
      expectedRemoteCommit: remoteCommit,
    },
  );
  const token = answer.ok && answer.prepared ? answer.preparationToken : '';
  if (!isCurrent()) {
    if (token) cancelRemoteMergePreparationToken(token);
    return null;
  }
  state.remoteSync = remoteRecordAfter(state.remoteSync, answer);
  if (!answer.ok) {
    await handleRemoteMergeFailure(answer, key);
    return null;
  }
  if (token === '') {
    clearRemoteAutoMergeFailure();
    return null;
  }
  if (sourceRevision !== state.sourceRevision) {
    cancelRemoteMergePreparationToken(token);
    markAutomaticRemoteMergeDeferred(key, incomingFiles);
    scheduleAutomaticRemoteMerge();
    return null;
  }
  return { token, key, incomingFiles };
}

/** Writes a prepared merge into the files, unless it would change them under somebody's hands. */
async function applyPreparedAutomaticRemoteMerge(): Promise<void> {
  await untilNothingIsPressed();
  const { remoteSyncPreparedMerge: held } = state;
  if (!held || state.remoteSyncOperation !== '') return;
  if (held.key !== currentRemoteAutoMergeKey()) {
    discardPreparedAutomaticRemoteMerge();
    return;
  }
  const currentDocumentAffected = isShownDocumentAmong(held.incomingFiles);
  const mustWait = automaticRemoteMergeShouldWaitForEditor({
    editing: isEditorMode(),
    currentDocumentAffected,
    editorFocused:
      awaitingRevision !== state.sourceRevision && (state.sourceEditor?.hasFocus() ?? false),
    applicationFocused: document.hasFocus(),
  });
  if (mustWait) {
    markAutomaticRemoteMergeDeferred(held.key, held.incomingFiles);
    return;
  }
  state.remoteSyncPreparedMerge = null;
  state.remoteSyncAutoMergeDeferredKey = '';
  state.remoteSyncApplyingDocumentPath = currentDocumentAffected
    ? (state.currentDocument?.path ?? '')
    : '';
  try {
    await runGitOperation('merge', (isCurrent) => {
      const apply = () => applyMerge(held, isCurrent);
      // Whatever the mode: the first key after a change to Source would write over the merge.
      return currentDocumentAffected ? whileMergeLocked(apply) : apply();
    });
  } catch {
    scheduleAutomaticRemoteMerge();
  } finally {
    state.remoteSyncApplyingDocumentPath = '';
    renderGitChangeToolbar();
  }
}

async function applyMerge(held: PreparedMerge, isCurrent: () => boolean): Promise<void> {
  const answer = await postWorkflow<AppliedRemoteMerge>('/api/git-apply-prepared-remote-merge', {
    preparationToken: held.token,
  });
  if (!isCurrent()) return;
  if (answer.ok || answer.code !== 'preparation_expired') {
    state.remoteSync = remoteRecordAfter(state.remoteSync, answer);
  }
  if (!answer.ok) {
    await handleRemoteMergeFailure(answer, held.key);
    return;
  }
  await showMergedFiles(held.incomingFiles);
  if (isShownDocumentAmong(held.incomingFiles)) showCopyToast(t('toast.remoteAutoMerged'));
}

/** What every merge brings about on the page. */
export async function showMergedFiles(incomingFiles: readonly string[]): Promise<void> {
  clearRemoteAutoMergeFailure();
  if (isShownDocumentAmong(incomingFiles)) await refreshCurrentDocument({ remoteMerge: true });
  await loadTree({ force: true });
  await loadGitStatus();
}

const applySoon = () => void window.setTimeout(() => void applyPreparedAutomaticRemoteMerge());

/** The press counts as leaving the text, though the keys stay there. */
export function letRemoteMergeIn(): void {
  awaitingRevision = state.sourceRevision;
  if (state.remoteSyncPreparedMerge) applySoon();
}

/** The writer has left the text that a merge waits to change. */
export function handleSourceEditorFocusChange(isFocused: boolean): void {
  if (!isFocused && state.remoteSyncPreparedMerge) applySoon();
}

export function handleRemoteSyncWindowFocus(): void {
  noteReturnToPage();
  if (state.remoteSyncPreparedMerge) applySoon();
}
