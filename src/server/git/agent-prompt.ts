import type { RepositoryInfo } from '../../types/repository.js';

type SharedTextKey =
  | 'prompt.title'
  | 'prompt.repository'
  | 'prompt.repositoryPath'
  | 'prompt.branch'
  | 'prompt.files';

interface FailedOperation {
  readonly repo: Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;
  readonly title?: string;
  readonly files: readonly string[];
  /** What else there is to know of the repository. */
  readonly notes?: readonly string[];
  readonly failure: readonly string[];
  readonly goals: readonly string[];
}

/** What the user can hand to an AI agent to have a failed operation finished, in the texts of that. */
export function agentPrompt(
  translate: (key: SharedTextKey, values?: Readonly<Record<string, string>>) => string,
  { repo, title = translate('prompt.title'), files, notes = [], failure, goals }: FailedOperation,
): string {
  const { id, root, branch } = repo;
  const place = [
    translate('prompt.repository', { repo: id, repository: id }),
    translate('prompt.repositoryPath', { path: root }),
    translate('prompt.branch', { branch }),
    ...notes,
    translate('prompt.files'),
    ...files.map((file) => `- ${file}`),
  ];
  const paragraphs = [[title], place, failure, goals];
  return paragraphs.map((lines) => lines.join('\n')).join('\n\n');
}
