import type {
  GitStatusPayload,
  RepositoryChange,
  RepositoryChangeStatus,
} from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { toPosixPath } from '../repository/paths.js';
import { queueGitOperation } from '../write-queue.js';
import { type GitRunner, runGitCommand } from './git-command.js';
import { withoutOutdatedSubmodules } from './git-inner-repositories.js';
import { hiddenFileTest } from './hidden-files.js';

/** Every change of the worktree, untracked files one by one. */
export const GIT_STATUS_ARGUMENTS: readonly string[] = [
  'status',
  '--porcelain=v1',
  '-z',
  '--untracked-files=all',
];

export function normalizeGitPath(path: string): string {
  return toPosixPath(path).replace(/^(?:\.\/|\/)/, '');
}

function statusLabel(rawStatus: string): RepositoryChangeStatus {
  if (rawStatus === '??') return 'untracked';
  if (rawStatus.includes('D')) return 'deleted';
  if (rawStatus.includes('A')) return 'added';
  if (rawStatus.includes('R')) return 'renamed';
  if (rawStatus.includes('C')) return 'copied';
  return 'modified';
}

/** The changes that Git's status lists. */
export function repositoryChangesFromPorcelain(output = ''): RepositoryChange[] {
  const changes: RepositoryChange[] = [];
  const records = output.split('\0').values();
  for (const record of records) {
    const rawStatus = record.slice(0, 2);
    const path = normalizeGitPath(record.slice(3));
    const oldPath = /[RC]/.test(rawStatus) ? normalizeGitPath(records.next().value ?? '') : '';
    // An untracked folder is a repository or linked worktree: no change of this one.
    if (path === '' || path.endsWith('/')) continue;
    changes.push({ path, ...(oldPath && { oldPath }), status: statusLabel(rawStatus), rawStatus });
  }
  return changes;
}

/** What the user changed and could publish. */
export async function readRepositoryChanges(
  root: string,
  gitRunner: GitRunner,
): Promise<RepositoryChange[]> {
  const [{ stdout }, isHidden] = await Promise.all([
    gitRunner(root, GIT_STATUS_ARGUMENTS),
    hiddenFileTest(root),
  ]);
  const changes = repositoryChangesFromPorcelain(stdout).filter(
    ({ path, status }) => status !== 'untracked' || !isHidden(path),
  );
  return withoutOutdatedSubmodules(root, changes, gitRunner);
}

export async function gitStatusPayload({
  repo,
  gitRunner = runGitCommand,
}: {
  readonly repo: Pick<RepositoryInfo, 'id' | 'root' | 'branch'>;
  readonly gitRunner?: GitRunner | undefined;
}): Promise<GitStatusPayload> {
  const changes = await readRepositoryChanges(repo.root, gitRunner);
  return { repo: repo.id, branch: repo.branch, changes };
}

/**
 * In a copied folder Git reads every file for each status, until it may keep that they are unchanged.
 * It locks the index for that, so it takes its turn, and does not look for new files meanwhile.
 */
export async function noteUnchangedFiles(root: string): Promise<void> {
  const args = ['status', '--porcelain', '--untracked-files=no'];
  const environment = { GIT_OPTIONAL_LOCKS: '1' };
  await queueGitOperation(root, () => runGitCommand(root, args, { environment }));
}
