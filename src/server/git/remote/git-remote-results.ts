import type {
  AppliedRemoteMerge,
  MovedFile,
  PreparedRemoteMerge,
  ReachableRemote,
  RemoteMergeFailure,
  RemoteMergeFailureCode,
  RemoteMergeMode,
  RemoteSyncCheck,
  RemoteSyncCheckFailure,
  RepositoryChange,
} from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { agentPrompt } from '../agent-prompt.js';
import { conflictHelp } from '../conflict-help.js';
import type { Conflict } from '../conflict.js';
import { commandErrorText } from '../git-error-text.js';
import { type GitStep, stepOf } from '../git-step.js';
import { NoPlaceError } from '../move/incoming-files.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';
import {
  type RemoteSyncMessageKey,
  type RemoteSyncTranslator,
  remoteSyncTranslator,
} from './git-remote-messages.js';

type MergedRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

/** A repository in the middle of a remote merge, and the check on which the merge rests. */
export interface RemoteMergeContext {
  readonly repo: MergedRepository;
  readonly translate: RemoteSyncTranslator;
  readonly remote: RemoteSyncCheck;
}

interface RemoteMergeFailureDetails {
  readonly code: RemoteMergeFailureCode;
  readonly step: string;
  readonly error: string;
  readonly files?: readonly string[];
  readonly conflict?: Conflict;
  /** Where the writer's text is, and what to do next. */
  readonly help?: RemoteSyncMessageKey;
  readonly needsAgent?: boolean;
  readonly recoveryRef?: string;
}

export function buildRemoteMergeAgentPrompt({
  repo,
  files = [],
  step = 'merge remote',
  error = '',
  recoveryRef = '',
  isDiverged = false,
  ...language
}: MessageLanguage & {
  readonly repo: MergedRepository;
  readonly files?: readonly string[];
  readonly step?: string;
  readonly error?: string;
  readonly recoveryRef?: string;
  /** Both sides have commits: whoever merges them has to commit. */
  readonly isDiverged?: boolean;
}): string {
  const translate = remoteSyncTranslator(language);
  return agentPrompt(translate, {
    repo,
    files,
    notes: recoveryRef ? [translate('prompt.recovery', { ref: recoveryRef })] : [],
    failure: [translate('prompt.step', { step }), translate('prompt.error'), error],
    goals: [
      translate('prompt.goals'),
      translate('prompt.goal1'),
      translate(isDiverged ? 'prompt.diverged.goal2' : 'prompt.goal2', { branch: repo.branch }),
      translate(isDiverged ? 'prompt.diverged.goal3' : 'prompt.goal3'),
    ],
  });
}

function reachableRemote(remote: RemoteSyncCheck): ReachableRemote {
  const { head, remoteCommit, ahead, behind, incomingCount, incomingFiles, state } = remote;
  return {
    remoteOk: true,
    head,
    remoteCommit,
    ahead,
    behind,
    incomingCount,
    incomingFiles,
    state,
  };
}

export function remoteMergeFailure(
  {
    repo,
    translate,
    remote,
  }: Omit<RemoteMergeContext, 'remote'> & {
    readonly remote: RemoteSyncCheck | Pick<RemoteSyncCheckFailure, 'ok' | 'checkedAt'>;
  },
  {
    code,
    step,
    files = [],
    conflict,
    help = 'result.help',
    needsAgent = false,
    ...details
  }: RemoteMergeFailureDetails,
): RemoteMergeFailure {
  const error = details.error.trim();
  const { locale } = translate;
  return {
    ok: false,
    repo: repo.id,
    branch: repo.branch,
    checkedAt: remote.checkedAt,
    code,
    step,
    error,
    files,
    resultTitle: translate('result.title'),
    resultHelp: conflict ? conflictHelp(conflict, 'merge', locale) : translate(help),
    agentPrompt: needsAgent
      ? buildRemoteMergeAgentPrompt({
          ...details,
          repo,
          files,
          step,
          error,
          locale,
          isDiverged: code === 'diverged',
        })
      : '',
    ...(remote.ok && reachableRemote(remote)),
  };
}

/** The paths of the local and the incoming changes, each once. */
export function allMergedPaths(
  remote: RemoteSyncCheck,
  changedFiles: readonly string[],
): readonly string[] {
  return [...new Set([...changedFiles, ...remote.incomingFiles])];
}

/** The answer to a failure that nobody foresaw. */
export function interruptedRemoteMerge(
  context: RemoteMergeContext,
  failure: unknown,
  {
    defaultStep,
    files = context.remote.incomingFiles,
    isRolledBack = true,
    recoveryRef = '',
  }: {
    readonly defaultStep: GitStep;
    readonly files?: readonly string[];
    /** False when the worktree is not as it was before the merge. */
    readonly isRolledBack?: boolean;
    readonly recoveryRef?: string;
  },
): RemoteMergeFailure {
  const { translate } = context;
  const error = commandErrorText(failure, { locale: translate.locale });
  return remoteMergeFailure(context, {
    code: isRolledBack ? 'merge_failed' : 'recovery_required',
    step: stepOf(failure) || defaultStep,
    error: isRolledBack ? error : `${error}\n${translate('error.rollback')}`,
    files,
    help: isRolledBack ? 'result.help' : 'help.recovery',
    needsAgent: true,
    ...(failure instanceof NoPlaceError && { conflict: failure.conflict }),
    recoveryRef: isRolledBack ? '' : recoveryRef,
  });
}

/** The answer when remote or worktree moved on; a new preparation may succeed. */
export function preparedRemoteMergeDriftFailure(
  context: RemoteMergeContext,
  code: 'remote_changed' | 'workspace_changed',
  files: readonly string[],
): RemoteMergeFailure {
  return remoteMergeFailure(context, {
    code,
    files,
    ...(code === 'remote_changed'
      ? { step: 'confirm remote version', error: context.translate('error.remoteChanged') }
      : { step: 'verify workspace', error: context.translate('error.workspaceChanged') }),
  });
}

export function preparedRemoteMergePayload(
  remote: RemoteSyncCheck,
  preparationToken: string,
  mode: RemoteMergeMode,
  changes: readonly RepositoryChange[] = [],
): PreparedRemoteMerge {
  return {
    ...remote,
    prepared: true,
    applied: false,
    preparationToken,
    mode,
    localChangeCount: changes.length,
    changes,
  };
}

export function successfulRemoteMerge(
  remote: RemoteSyncCheck,
  mode: RemoteMergeMode,
  movedFiles: readonly MovedFile[],
  changes: readonly RepositoryChange[] = [],
): AppliedRemoteMerge {
  return {
    ...remote,
    state: remote.ahead > 0 ? 'local_ahead' : 'current',
    behind: 0,
    incomingFiles: [],
    incomingCount: 0,
    changes,
    localChangeCount: changes.length,
    movedFiles,
    applied: true,
    mode,
    updatedAt: new Date().toISOString(),
  };
}
