import type {
  GitStatusPayload,
  RepositoryChange,
  RepositoryChangeStatus,
} from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { type GitRunner, runGitCommand } from './git-command.js';

/** Every change of the worktree, untracked files one by one. */
export const GIT_STATUS_ARGUMENTS: readonly string[] = [
  'status',
  '--porcelain=v1',
  '-z',
  '--untracked-files=all',
];

export function normalizeGitPath(path: string): string {
  return path.replaceAll('\\', '/').replace(/^(?:\.\/|\/)/, '');
}

function statusLabel(rawStatus: string): RepositoryChangeStatus {
  if (rawStatus === '??') return 'untracked';
  if (rawStatus.includes('D')) return 'deleted';
  if (rawStatus.includes('A')) return 'added';
  if (rawStatus.includes('R')) return 'renamed';
  if (rawStatus.includes('C')) return 'copied';
  return 'modified';
}

interface StatusRecord {
  readonly rawStatus: string;
  readonly path: string;
  readonly oldPath: string;
}

function* statusRecords(output: string): Generator<StatusRecord> {
  const records = output.split('\0').values();
  for (const record of records) {
    const rawStatus = record.slice(0, 2);
    const path = normalizeGitPath(record.slice(3));
    const oldPath = /[RC]/.test(rawStatus) ? normalizeGitPath(records.next().value ?? '') : '';
    if (path !== '') yield { rawStatus, path, oldPath };
  }
}

/** Git lists a repository or linked worktree inside the worktree as an untracked folder. */
const isRepository = ({ path }: StatusRecord) => path.endsWith('/');

/** The changes that Git's status lists; a repository inside the worktree is no change of it. */
export function repositoryChangesFromPorcelain(output = ''): RepositoryChange[] {
  return Array.from(statusRecords(output))
    .filter((record) => !isRepository(record))
    .map(({ rawStatus, path, oldPath }) => ({
      path,
      ...(oldPath && { oldPath }),
      status: statusLabel(rawStatus),
      rawStatus,
    }));
}

/** The folders inside the worktree that are repositories of their own. */
export function innerRepositoriesFromPorcelain(output: string): string[] {
  return Array.from(statusRecords(output))
    .filter(isRepository)
    .map(({ path }) => path);
}

export async function gitStatusPayload({
  repo,
  gitRunner = runGitCommand,
}: {
  readonly repo: Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;
  readonly gitRunner?: GitRunner | undefined;
}): Promise<GitStatusPayload> {
  const { stdout } = await gitRunner(repo.root, GIT_STATUS_ARGUMENTS);
  return { repo: repo.id, branch: repo.branch, changes: repositoryChangesFromPorcelain(stdout) };
}
