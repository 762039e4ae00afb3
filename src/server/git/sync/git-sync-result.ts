import type { GitSyncDrift, GitSyncFailure, MovedFile } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { commandErrorText, syncFailureHelp } from '../git-error-text.js';
import { stepOf } from '../git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';

export type GitSyncRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

interface FailedSync extends MessageLanguage {
  readonly repo: GitSyncRepository;
  readonly files?: readonly string[];
}

/** What the user can hand to an AI agent to have a failed sync finished. */
function buildGitSyncAgentPrompt({
  repo,
  files = [],
  step,
  error,
  ...language
}: FailedSync & { readonly step: string; readonly error: string }): string {
  const translate = gitSyncTranslator(language);
  return [
    translate('prompt.title'),
    '',
    translate('prompt.repository', { repo: repo.id }),
    translate('prompt.repositoryPath', { path: repo.root }),
    translate('prompt.branch', { branch: repo.branch }),
    translate('prompt.files'),
    ...files.map((file) => `- ${file}`),
    '',
    translate('prompt.step', { step }),
    translate('prompt.error'),
    error || translate('prompt.noError'),
    '',
    translate('prompt.goals'),
    translate('prompt.goal1'),
    translate('prompt.goal2'),
    translate('prompt.goal3', { branch: repo.branch }),
  ].join('\n');
}

export function failurePayload({
  repo,
  files = [],
  failure,
  retryCount = 0,
  driftKind = 'none',
  movedFiles = [],
  includeAgentPrompt = true,
  ...language
}: FailedSync & {
  readonly failure: unknown;
  readonly retryCount?: number;
  readonly driftKind?: GitSyncDrift;
  readonly movedFiles?: readonly MovedFile[];
  readonly includeAgentPrompt?: boolean;
}): GitSyncFailure {
  const translate = gitSyncTranslator(language);
  const step = stepOf(failure) || 'git';
  const error = commandErrorText(failure, language) || translate('error.unknownGit');
  return {
    ok: false,
    repo: repo.id,
    branch: repo.branch,
    files,
    step,
    error,
    retryCount,
    driftKind,
    resultTitle: translate('result.title'),
    resultHelp: syncFailureHelp(failure, language),
    agentPrompt: includeAgentPrompt
      ? buildGitSyncAgentPrompt({ repo, files, step, error, ...language })
      : '',
    movedFiles,
  };
}
