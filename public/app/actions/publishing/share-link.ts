import type { SharePublicationResult } from '../../../../src/types/git.js';
import { isMarkdownPath, pathAfterMoves } from '../../../file-address.js';
import type { WorkbenchMessageKey } from '../../../workbench-locales.js';
import { writeRichLinkClipboard } from '../../core/clipboard.js';
import { showAppDialog } from '../../core/dialog.js';
import { keepFocus } from '../../core/focus.js';
import { untilNobodyIsDisturbed } from '../../core/page-cover.js';
import { apiUrl, noAnswer, requestJson } from '../../core/requests.js';
import { t } from '../../core/start-values.js';
import { state } from '../../core/state.js';
import { showCopyToast, showToastWhile } from '../../core/toast.js';
import { updateDocumentActions } from '../../document/document-actions.js';
import { showGitSyncFailure } from '../../git/failure-panel.js';
import { refreshCurrentDocument } from '../refresh-document.js';
import { loadGitStatus } from '../refresh-repository.js';
import { flushPendingSourceSync } from '../writing/save.js';
import { readWorkflow, type WorkflowFailure } from './git-workflow.js';
import { loadRemoteSyncStatus } from './remote-check.js';

type PublishedLink = Extract<SharePublicationResult, { readonly ok: true }>;

/** What publishing the document would change, by the code of the refusal. */
const PUBLISHABLE = new Map<string, WorkbenchMessageKey>([
  ['document_not_committed', 'share.syncAndCopy'],
  ['document_not_published', 'share.publishAndCopy'],
]);

/** A publication names the branch that the user was told of. */
function shareUrl(file: string, branch?: string): string {
  return apiUrl('/api/share-link', { file, locale: state.locale, branch });
}

/** What the link is called where it is pasted. */
function shareLinkClipboardTitle(url: string, fallbackPath: string): string {
  const title = URL.canParse(url) ? new URL(url).searchParams.get('title')?.trim() : '';
  return title || fallbackPath.split('/').at(-1)?.trim() || t('document.fallbackTitle');
}

type LinkAnswer = { readonly ok: true; readonly url: string } | { readonly ok: false };

/** Copies the link when the server answers with one. Has to be called within the press. */
async function copyAnsweredLink<Answer extends LinkAnswer>(
  file: string,
  answering: Promise<Answer>,
): Promise<Answer> {
  const coming = answering.then((answer) =>
    answer.ok ? { url: answer.url, label: shareLinkClipboardTitle(answer.url, file) } : null,
  );
  const [answer] = await Promise.all([answering, writeRichLinkClipboard(coming)]);
  return answer;
}

async function requestLink(file: string) {
  if (file === state.currentDocument?.path) await flushPendingSourceSync();
  const answer = await requestJson<{ readonly url: string }>(
    shareUrl(file),
    {},
    t('error.shareInvalidResponse'),
  ).catch(noAnswer(t('error.noServer')));
  return answer.ok ? { ok: true as const, url: answer.data.url } : answer;
}

async function requestPublication(
  file: string,
  branch: string,
): Promise<PublishedLink | WorkflowFailure> {
  let response: Response;
  try {
    response = await fetch(shareUrl(file, branch), { method: 'POST' });
  } catch {
    return { ok: false, error: t('error.publishUnavailable'), step: 'network', retryable: true };
  }
  return readWorkflow<PublishedLink>(response, t('error.publishInvalidResponse'));
}

/**
 * Waits for the moment of a question that speaks of one document only, and tells where it goes and what
 * else goes out with it.
 */
async function momentToAsk(file: string, askedAt: number) {
  const isPrompt = await untilNobodyIsDisturbed(askedAt);
  await loadGitStatus();
  // Somebody may have begun to write while the changes were counted.
  const isExpected = (await untilNobodyIsDisturbed(askedAt)) && isPrompt;
  const count = state.gitChanges.filter(({ path }) => path !== file).length;
  const others = count > 0 ? [t('share.others', { count })] : [];
  const { currentRepoBranch: branch, remoteSync } = state;
  const target =
    remoteSync.ahead > 0
      ? t('share.branchWithCommits', { branch, count: remoteSync.ahead })
      : t('share.branch', { branch });
  return { isExpected, branch, publication: [target, ...others] };
}

/** Answers the branch to try again with, or none. */
async function askToRetry(
  { error, resultHelp, agentPrompt }: WorkflowFailure,
  file: string,
  askedAt: number,
): Promise<string> {
  const { isExpected, branch, publication } = await momentToAsk(file, askedAt);
  const { confirmed } = await showAppDialog({
    isExpected,
    title: t('share.publishFailed'),
    message: [
      // A failed sync says what to do next; what Git said is for the agent.
      ...(resultHelp
        ? [resultHelp]
        : [error || t('share.remoteIncomplete'), t('share.localPreserved')]),
      ...publication,
    ].join('\n\n'),
    confirmText: t('share.retryPublish'),
    cancelText: t(agentPrompt ? 'share.handOffAgent' : 'action.close'),
  });
  return confirmed ? branch : '';
}

/**
 * Publishes the document to the branch that was named, as often as the user wants to try. Answers why the
 * last try failed.
 */
async function publishShareLinkForPath(
  file: string,
  branch: string,
): Promise<WorkflowFailure | undefined> {
  const askedAt = performance.now();
  const answer = await showToastWhile(
    t('action.syncing'),
    copyAnsweredLink(file, requestPublication(file, branch)),
  );
  if (answer.ok) {
    showCopyToast(t(answer.published ? 'toast.publishedAndCopied' : 'toast.shareCopied'));
    await loadGitStatus();
    if (answer.published) await refreshCurrentDocument();
    return undefined;
  }
  if (!answer.retryable) {
    await showAppDialog({
      isExpected: await untilNobodyIsDisturbed(askedAt),
      title: t('share.publishFailedTitle'),
      message: answer.error || t('share.publishUnavailable'),
      confirmText: t('action.gotIt'),
      showCancel: false,
    });
    return answer;
  }
  const nextBranch = await askToRetry(answer, file, askedAt);
  if (nextBranch) {
    return publishShareLinkForPath(pathAfterMoves(file, answer.movedFiles), nextBranch);
  }
  if (answer.agentPrompt) {
    const resultTitle = t('share.publishFailed');
    const failure = { ...answer, resultTitle, resultHelp: t('share.agentHelp') };
    await showGitSyncFailure(failure, performance.now());
  }
  return answer;
}

async function showShareLinkUnavailable(
  { code, error }: { readonly code: string; readonly error: string },
  file: string,
  askedAt: number,
): Promise<void> {
  const publishKey = PUBLISHABLE.get(code);
  const { isExpected, branch, publication } = await momentToAsk(file, askedAt);
  const { confirmed } = await showAppDialog({
    isExpected,
    title: t(publishKey ? 'share.unpublishedTitle' : 'share.unavailableTitle'),
    message: [error || t('share.unavailable'), ...(publishKey ? publication : [])].join('\n\n'),
    confirmText: t(publishKey ?? 'action.gotIt'),
    showCancel: publishKey !== undefined,
    // The answer may come while somebody writes: their next key must not publish.
    initialFocus: publishKey ? 'close' : 'confirm',
  });
  if (!confirmed || !publishKey) return;
  let failure: WorkflowFailure | undefined;
  try {
    failure = await publishShareLinkForPath(file, branch);
  } finally {
    // A commit may have been made that waits, or one that waited has gone.
    loadRemoteSyncStatus(failure).catch(() => undefined);
  }
}

export async function copyShareLinkForPath(file: string): Promise<void> {
  if (!isMarkdownPath(file)) return;
  const askedAt = performance.now();
  try {
    const answer = await copyAnsweredLink(file, requestLink(file));
    if (answer.ok) showCopyToast(t('toast.shareCopied'));
    else await showShareLinkUnavailable(answer, file, askedAt);
  } catch (error) {
    await showAppDialog({
      isExpected: await untilNobodyIsDisturbed(askedAt),
      title: t('share.copyFailedTitle'),
      message: error instanceof Error ? error.message : t('share.copyFailed'),
      confirmText: t('action.gotIt'),
      showCancel: false,
    });
  }
}

/** The link of the document that was asked for. Its button rests meanwhile, so that two presses ask once. */
export async function copyCurrentShareLink(): Promise<void> {
  const { currentFile: path } = state;
  if (!isMarkdownPath(path) || state.isSharing) return;
  await keepFocus(async () => {
    state.isSharing = true;
    updateDocumentActions();
    try {
      await copyShareLinkForPath(path);
    } finally {
      state.isSharing = false;
      updateDocumentActions();
    }
  });
}
