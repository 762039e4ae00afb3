// A shared document is shown as it stands on the main branch, so the primary worktree has to be there.
import path from 'node:path';
import { sharedFetchFailurePrompt } from '../../server/git/links/git-share-fetch-failure.js';
import {
  fastForwardSharedMain,
  inspectSharedMain,
  inspectSharedMainWithFetchRecovery,
  type SharedMainState,
  type SharedMainWorktreeCheck,
  sharedMainWorktree,
} from '../../server/git/links/git-share-open.js';
import { syncSelectedFiles } from '../../server/git/sync/git-sync.js';
import { queueGitOperation } from '../../server/write-queue.js';
import type { GitSyncFailure } from '../../types/git.js';
import { saveWorkbenchText } from '../repository/leave-workbench.js';
import { openKnownRepository } from '../repository/workspace.js';
import { state } from '../state.js';
import { desktopLanguage, desktopText } from '../texts/current-text.js';
import { errorText } from '../texts/error-text.js';
import type { ApplicationMessageKey } from '../texts/translators.js';
import { ask } from '../window/dialogs.js';
import type { SharedOpenRequest } from './deep-links.js';
import { locateLinkedRepository } from './linked-repository.js';
import {
  type DeepLinkFailureReason,
  endInWindow,
  endWithoutDocument,
  fillEmptyWindow,
  type RequestEnd,
  type RequestFailure,
} from './request-ends.js';
import { logDesktopHandoff } from './web-handoff.js';

const MAX_TECHNICAL_LENGTH = 240;

/** Ends the opening from any of its steps. */
class SharedOpenStop extends Error {
  constructor(readonly failure: RequestFailure) {
    super(failure.detail);
  }
}

function cancelled(detail: string): SharedOpenStop {
  return new SharedOpenStop({ status: 'cancelled', detail });
}

function failed(failureReason: DeepLinkFailureReason, detail: string): SharedOpenStop {
  return new SharedOpenStop({ status: 'error', failureReason, detail });
}

/** Tells the user why the document does not open. */
async function refuse(
  titleKey: ApplicationMessageKey,
  detail: string,
  reason: DeepLinkFailureReason,
): Promise<SharedOpenStop> {
  const buttons = [desktopText('dialog.acknowledge')];
  await ask({ type: 'warning', message: desktopText(titleKey), detail, buttons });
  return failed(reason, detail);
}

/** What fails in a step is told under its title. */
async function step<Result>(
  titleKey: ApplicationMessageKey,
  reason: DeepLinkFailureReason,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    if (error instanceof SharedOpenStop) throw error;
    throw await refuse(titleKey, errorText(error), reason);
  }
}

async function confirm(
  titleKey: ApplicationMessageKey,
  detail: readonly string[],
  buttonKey: ApplicationMessageKey,
  cancelDetail: string,
): Promise<void> {
  const choice = await ask({
    type: 'question',
    message: desktopText(titleKey),
    detail: detail.join('\n'),
    buttons: [desktopText(buttonKey), desktopText('dialog.cancel')],
    defaultId: 0,
    cancelId: 1,
  });
  if (choice !== 0 || state.isQuitting) throw cancelled(cancelDetail);
}

type SharedMain = Extract<SharedMainWorktreeCheck, { readonly ok: true }>;

async function findMain(repoRoot: string): Promise<SharedMain> {
  const main = await step('share.inspectMainFailed', 'main_worktree_check_failed', () =>
    sharedMainWorktree(repoRoot),
  );
  switch (main.state) {
    case 'ready':
      return main;
    case 'primary_missing':
      throw await refuse(
        'share.openFailed',
        desktopText('share.mainMissing'),
        'main_worktree_unavailable',
      );
    case 'primary_not_main':
      throw await refuse(
        'share.openFailed',
        desktopText('share.mainWrongBranch', { branch: main.branch }),
        'primary_not_main',
      );
  }
}

/** Who works in another worktree of the repository is asked before it goes. */
async function confirmSwitch({ primary, worktrees }: SharedMain): Promise<void> {
  const { activeServer } = state;
  const isLinked = activeServer?.repositoryRoot === primary.root;
  if (!isLinked || activeServer.repoRoot === primary.root) return;
  const current = worktrees.find(({ root }) => root === activeServer.repoRoot);
  const worktree =
    current?.branch || activeServer.worktreeName || desktopText('share.otherWorktree');
  await confirm(
    'share.switchPrompt',
    [
      desktopText('share.switchRequired'),
      '',
      desktopText('share.currentWorktree', { worktree }),
      desktopText('share.targetWorktree'),
    ],
    'share.switchAndOpen',
    'workspace switch cancelled',
  );
}

/** What was typed has to be on the disk before the files are compared. */
async function saveShownText(root: string): Promise<void> {
  if (state.activeServer?.repoRoot !== root) return;
  const problem = await saveWorkbenchText();
  if (!problem) return;
  const detail = [problem.file, problem.message].filter(Boolean).join('\n');
  throw await refuse('share.openFailed', detail, 'unknown');
}

interface SharedDocument {
  readonly repoRoot: string;
  readonly file: string;
  readonly rev: string;
}

async function inspectLatestMain(document: SharedDocument): Promise<SharedMainState> {
  const main = await step('share.inspectLatestMainFailed', 'main_worktree_check_failed', () =>
    inspectSharedMainWithFetchRecovery({
      ...document,
      promptFetchRetry: async (failure) =>
        (await ask(sharedFetchFailurePrompt(failure, { language: desktopLanguage() }))) === 0 &&
        !state.isQuitting,
    }),
  );
  // The user has seen why, and gave up.
  if (main.state === 'fetch_failed') throw failed('fetch_failed', main.error || 'git fetch failed');
  return main;
}

async function tellFailedSync({ error, resultHelp, agentPrompt }: GitSyncFailure): Promise<void> {
  const acknowledge = desktopText('dialog.acknowledge');
  const buttons = agentPrompt
    ? [desktopText('dialog.copyAgentPrompt'), acknowledge]
    : [acknowledge];
  const lastButton = buttons.length - 1;
  const choice = await ask({
    type: 'error',
    message: desktopText('share.syncFailed'),
    detail: [resultHelp, error || desktopText('share.syncIncomplete')].join('\n\n'),
    buttons,
    defaultId: lastButton,
    cancelId: lastButton,
  });
  if (choice !== lastButton) state.shell.copyText(agentPrompt);
}

/** A quit waits for what runs here, as a server does for its own changes, and lets nothing new begin. */
async function change<Result>(work: () => Promise<Result>): Promise<Result> {
  if (state.isQuitting) throw cancelled('the app quits');
  const changing = work();
  state.linkChanges = Promise.allSettled([state.linkChanges, changing]);
  return changing;
}

async function syncLocalChanges(root: string, files: readonly string[]): Promise<void> {
  await confirm(
    'share.syncRequiredPrompt',
    [desktopText('share.syncRequiredDetail'), ...files.map((file) => `• ${file}`)],
    'share.syncAndOpen',
    'document sync cancelled',
  );
  const result = await change(() =>
    syncSelectedFiles({
      repo: { id: path.basename(root), root, branch: 'main' },
      files,
      note: desktopText('share.syncNote'),
      locale: desktopLanguage(),
    }),
  );
  if (result.ok) return;
  await tellFailedSync(result);
  throw failed('sync_failed', result.error || 'git sync failed');
}

function refuseState(main: SharedMainState): Promise<SharedOpenStop> {
  switch (main.state) {
    case 'fetch_failed': {
      const detail = main.error.slice(0, MAX_TECHNICAL_LENGTH);
      const lines = [
        desktopText('share.fetchFailedDetail'),
        detail && desktopText('share.technicalDetail', { detail }),
      ];
      return refuse('share.fetchFailedTitle', lines.filter(Boolean).join('\n'), 'fetch_failed');
    }
    case 'revision_missing':
      return refuse(
        'share.revisionMissingTitle',
        desktopText('share.revisionMissingDetail'),
        'revision_missing',
      );
    case 'ahead':
      return refuse('share.unpushedMainTitle', desktopText('share.aheadDetail'), 'main_ahead');
    case 'diverged':
      return refuse(
        'share.unpushedMainTitle',
        desktopText('share.divergedDetail'),
        'main_diverged',
      );
    case 'ready':
    case 'behind_clean':
    case 'behind_dirty_disjoint':
    case 'sync_required':
      return refuse('share.openFailed', desktopText('share.unsafeDetail'), 'unknown');
  }
}

/** Brings the worktree to where the shared document is; local changes only with the user's consent. */
async function updateMain(document: SharedDocument, main: SharedMainState): Promise<void> {
  const { repoRoot } = document;
  const fastForward = () =>
    change(() =>
      queueGitOperation(repoRoot, () =>
        fastForwardSharedMain(repoRoot, { locale: desktopLanguage() }),
      ),
    );
  switch (main.state) {
    case 'ready':
      return;
    case 'behind_dirty_disjoint':
      await confirm(
        'share.updateMainPrompt',
        [
          desktopText('share.dirtyNonOverlapping', { count: main.dirtyPaths.length }),
          desktopText('share.localChangesPreserved'),
        ],
        'share.preserveAndUpdate',
        'fast-forward cancelled',
      );
      await fastForward();
      break;
    case 'behind_clean':
      await fastForward();
      break;
    case 'sync_required':
      await syncLocalChanges(repoRoot, main.dirtyPaths);
      break;
    case 'fetch_failed':
    case 'revision_missing':
    case 'ahead':
    case 'diverged':
      throw await refuseState(main);
  }
  const updated = await inspectSharedMain({ ...document, fetchRemote: false });
  if (updated.state !== 'ready') throw await refuseState(updated);
}

/** Answers the worktree in which the document can be shown. */
async function prepareWorktree(request: SharedOpenRequest): Promise<string> {
  const { repository, file, rev } = request;
  const choice = await locateLinkedRepository({ repository });
  if (choice.status !== 'selected') throw new SharedOpenStop(choice);
  await fillEmptyWindow();
  const main = await findMain(choice.repoRoot);
  await confirmSwitch(main);
  const document = { repoRoot: main.primary.root, file, rev };
  await saveShownText(document.repoRoot);
  const position = await inspectLatestMain(document);
  await step('share.safeUpdateFailed', 'safe_update_failed', () => updateMain(document, position));
  return document.repoRoot;
}

export async function openSharedDesktopRequest(request: SharedOpenRequest): Promise<RequestEnd> {
  await logDesktopHandoff('received', request);
  let repoRoot: string;
  try {
    repoRoot = await prepareWorktree(request);
  } catch (error) {
    if (!(error instanceof SharedOpenStop)) throw error;
    return endWithoutDocument(request, error.failure);
  }
  const isOpen = await openKnownRepository(repoRoot, request.file);
  return endInWindow(request, isOpen, {
    status: 'error',
    failureReason: 'document_open_failed',
    detail: 'shared document did not open',
  });
}
