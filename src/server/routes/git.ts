import type { Locale } from '../../../public/i18n.js';
import { type JsonObject, textField } from '../../../public/json-value.js';
import type { GitSyncResult, RemoteMergeResult } from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { forgetPublishedWords } from '../documents/saved-words.js';
import { textProperty } from '../external-command.js';
import type { GitRunner } from '../git/git-command.js';
import { normalizeSelectedFiles } from '../git/git-selection.js';
import { gitStatusPayload, noteUnchangedFiles } from '../git/git-status.js';
import { createCorvaneShareLink } from '../git/links/corvane-open-link.js';
import { publishCorvaneShareLink } from '../git/links/git-share-publish.js';
import { settleInterruptedMoves } from '../git/move/interrupted-moves.js';
import {
  applyPreparedRemoteChanges,
  cancelPreparedRemoteChanges,
  mergeRemoteChanges,
} from '../git/remote/git-remote-apply.js';
import { prepareRemoteChanges } from '../git/remote/git-remote-prepare.js';
import { inspectRemoteSync } from '../git/remote/git-remote-sync.js';
import { recoveryNotes, withRecoveryNotes } from '../git/remote/recovery-notes.js';
import { syncSelectedFiles } from '../git/sync/git-sync.js';
import {
  canEditRequest,
  requireEditableRequest,
  requireLocalRequest,
} from '../http/access-checks.js';
import { sendJson } from '../http/answers.js';
import { readJsonFields } from '../http/json-request.js';
import {
  branchStatePayload,
  documentFileFromRequest,
  ensureRepositoryWriteBranch,
  requestRepository,
} from '../request-repository.js';
import { localizedServerMessage } from '../server-messages.js';
import { type Exchange, localRequestRepository, requireMethod, type RouteTable } from './route.js';

/** What every Git workflow is told about its request. */
interface WorkflowRequest {
  readonly repo: RepositoryInfo;
  readonly locale: Locale;
  readonly gitRunner: GitRunner;
}

type Workflow = (
  request: WorkflowRequest,
  body: JsonObject,
) => Promise<GitSyncResult | RemoteMergeResult>;

async function editableRepository(exchange: Exchange): Promise<RepositoryInfo> {
  const repo = await requestRepository(exchange.url, exchange.context);
  requireEditableRequest(exchange.request, repo);
  requireMethod(exchange, 'POST');
  return repo;
}

/** Runs a workflow on a branch that keeps its commits, and answers how it ended. */
async function answerWorkflow(exchange: Exchange, workflow: Workflow): Promise<void> {
  const { request, response, context, locale } = exchange;
  const branchState = await ensureRepositoryWriteBranch(
    await editableRepository(exchange),
    context,
  );
  const body = await readJsonFields(request);
  const { repo } = branchState;
  const { gitRunner } = context;
  await settleInterruptedMoves(repo.root);
  const result = await workflow({ repo, locale, gitRunner }, body);
  const answer = result.ok
    ? result
    : withRecoveryNotes(result, await recoveryNotes(repo.root, locale, gitRunner));
  sendJson(response, result.ok ? 200 : 409, { ...answer, ...branchStatePayload(branchState) });
}

/** What the page saw of the remote when it asked for a merge. */
function remoteMergeRequest(body: JsonObject) {
  return {
    allowLocalChanges: body['allowLocalChanges'] === true,
    refresh: body['refresh'] !== false,
    expectedHead: textField(body['expectedHead']),
    expectedRemoteCommit: textField(body['expectedRemoteCommit']),
  };
}

/** The Git workflows; they answer their failures as records, with status 409. */
export const gitRoutes: RouteTable = {
  '/api/git-status': async (exchange) => {
    const repo = await localRequestRepository(exchange);
    const { request, response, context, locale } = exchange;
    const { gitRunner, knownWorktrees } = context;
    await settleInterruptedMoves(repo.root);
    if (!knownWorktrees.has(repo.root)) {
      knownWorktrees.add(repo.root);
      await noteUnchangedFiles(repo.root);
    }
    const [status, recovery] = await Promise.all([
      gitStatusPayload({ repo, gitRunner }),
      recoveryNotes(repo.root, locale, gitRunner),
    ]);
    const payload = recovery.length > 0 ? { ...status, recovery } : status;
    sendJson(response, 200, { ...payload, canEdit: canEditRequest(request) });
  },

  '/api/git-remote-status': async (exchange) => {
    const { request, response, url, context, locale } = exchange;
    requireLocalRequest(request);
    requireMethod(exchange, 'GET');
    const repo = await requestRepository(url, context);
    const status = await inspectRemoteSync({
      repo,
      refresh: url.searchParams.get('refresh') !== '0',
      locale,
      gitRunner: context.gitRunner,
    });
    sendJson(response, 200, { ...status, canEdit: canEditRequest(request) });
    if (status.ok) await forgetPublishedWords(repo.root, status.remoteCommit);
  },

  '/api/git-sync': (exchange) =>
    answerWorkflow(exchange, (request, body) =>
      syncSelectedFiles({
        ...request,
        files: normalizeSelectedFiles(body['files']),
        note: textField(body['note']),
        allChanges: body['allChanges'] === true,
        branch: textField(body['branch']),
        createsBranch: body['createsBranch'] !== false,
      }),
    ),

  '/api/git-merge-remote': (exchange) =>
    answerWorkflow(exchange, (request, body) =>
      mergeRemoteChanges({ ...request, ...remoteMergeRequest(body) }),
    ),

  '/api/git-prepare-remote-merge': (exchange) =>
    answerWorkflow(exchange, (request, body) =>
      prepareRemoteChanges({
        ...request,
        ...remoteMergeRequest(body),
        preparationStore: exchange.context.remoteMergePreparations,
      }),
    ),

  '/api/git-apply-prepared-remote-merge': (exchange) =>
    answerWorkflow(exchange, (request, body) =>
      applyPreparedRemoteChanges({
        ...request,
        preparationToken: textField(body['preparationToken']),
        preparationStore: exchange.context.remoteMergePreparations,
      }),
    ),

  '/api/git-cancel-prepared-remote-merge': async (exchange) => {
    await editableRepository(exchange);
    const body = await readJsonFields(exchange.request);
    const cancelled = await cancelPreparedRemoteChanges({
      preparationToken: textField(body['preparationToken']),
      preparationStore: exchange.context.remoteMergePreparations,
    });
    sendJson(exchange.response, 200, { ok: true, cancelled });
  },

  '/api/share-link': async (exchange) => {
    const { request, response, url, context, locale } = exchange;
    const repo = await localRequestRepository(exchange);
    const file = documentFileFromRequest(url, repo);
    const { gitRunner } = context;
    // Anything else that asks, such as HEAD, must not publish.
    if (request.method !== 'GET') requireMethod(exchange, 'POST');
    try {
      if (request.method === 'GET') {
        const link = await createCorvaneShareLink({ repoRoot: repo.root, file, locale, gitRunner });
        return sendJson(response, 200, { url: link });
      }
      requireEditableRequest(request, repo);
      // Whoever is asked whether to publish for a link is told the branch in the same question.
      const branch = url.searchParams.get('branch') ?? '';
      const result = await publishCorvaneShareLink({ repo, file, locale, gitRunner, branch });
      sendJson(response, result.ok ? 200 : 409, result);
    } catch (error) {
      sendJson(response, 409, {
        error:
          error instanceof Error
            ? error.message
            : localizedServerMessage(locale, 'shareUnavailable'),
        code: textProperty(error, 'code') || 'share_unavailable',
      });
    }
  },
};
