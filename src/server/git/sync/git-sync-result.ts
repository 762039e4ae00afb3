import type { GitSyncDrift, GitSyncFailure } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';

export type GitSyncRepository = Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;

interface FailedSync extends MessageLanguage {
  readonly repo: GitSyncRepository;
  readonly files?: readonly string[];
  readonly step?: string;
  readonly error?: string;
}

/** What the user can hand to an AI agent to have a failed sync finished. */
function buildGitSyncAgentPrompt({
  repo,
  files = [],
  step = 'git',
  error = '',
  ...language
}: FailedSync): string {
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
  step = 'git',
  error = '',
  retryCount = 0,
  driftKind = 'none',
  includeAgentPrompt = true,
  ...language
}: FailedSync & {
  readonly retryCount?: number;
  readonly driftKind?: GitSyncDrift;
  readonly includeAgentPrompt?: boolean;
}): GitSyncFailure {
  const translate = gitSyncTranslator(language);
  const text = (error || translate('error.unknownGit')).trim();
  return {
    ok: false,
    repo: repo.id,
    branch: repo.branch,
    files,
    step,
    error: text,
    retryCount,
    driftKind,
    resultTitle: translate('result.title'),
    resultHelp: translate('result.help'),
    agentPrompt: includeAgentPrompt
      ? buildGitSyncAgentPrompt({ repo, files, step, error: text, ...language })
      : '',
  };
}
