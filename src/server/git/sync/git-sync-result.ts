import type { GitSyncDrift, GitSyncFailure, MovedFile } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { agentPrompt } from '../agent-prompt.js';
import { commandErrorText, isRemoteAway, syncFailureHelp } from '../git-error-text.js';
import { stepOf } from '../git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';
import { NewBranchError } from './publication-target.js';

export type GitSyncRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

interface FailedSync extends MessageLanguage {
  readonly repo: GitSyncRepository;
  readonly files?: readonly string[];
}

export function failurePayload({
  repo,
  files = [],
  waitingFiles = [],
  failure,
  retryCount = 0,
  driftKind = 'none',
  movedFiles = [],
  includeAgentPrompt = true,
  ...language
}: FailedSync & {
  /** Those in commits that wait to be published. */
  readonly waitingFiles?: readonly string[];
  readonly failure: unknown;
  readonly retryCount?: number;
  readonly driftKind?: GitSyncDrift;
  readonly movedFiles?: readonly MovedFile[];
  readonly includeAgentPrompt?: boolean;
}): GitSyncFailure {
  const translate = gitSyncTranslator(language);
  const step = stepOf(failure) || 'git';
  const error = commandErrorText(failure, language) || translate('error.unknownGit');
  const newBranch = failure instanceof NewBranchError ? failure.branch : null;
  const { branch } = repo;
  const prompt = {
    repo,
    title: translate(newBranch ? 'prompt.newBranch.title' : 'prompt.title'),
    files: newBranch ? files : [...new Set([...files, ...waitingFiles])],
    failure: [translate('prompt.step', { step }), translate('prompt.error'), error],
    goals: [
      translate('prompt.goals'),
      translate('prompt.goal1'),
      translate(newBranch ? 'prompt.newBranch.goal2' : 'prompt.goal2'),
      translate(newBranch ? 'prompt.newBranch.goal3' : 'prompt.goal3', { branch }),
    ],
  };
  return {
    ok: false,
    repo: repo.id,
    branch,
    files,
    step,
    error,
    retryCount,
    driftKind,
    resultTitle: translate(newBranch ? 'result.newBranch' : 'result.title'),
    resultHelp: newBranch
      ? translate('help.newBranch', { branch })
      : syncFailureHelp(failure, language),
    agentPrompt: includeAgentPrompt ? agentPrompt(translate, prompt) : '',
    movedFiles,
    ...(newBranch && { newBranch }),
    ...(isRemoteAway(failure) && { remoteOk: false }),
  };
}
