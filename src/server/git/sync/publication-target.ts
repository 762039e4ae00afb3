// Nothing leaves for a branch that nobody named: agents change branches too, and make new ones.
import type { NewBranch } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import type { GitRunner } from '../git-command.js';
import { failedAt, refusal, runnerAt } from '../git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';

/** One publication of the branch that is checked out. */
export interface PublicationContext extends MessageLanguage {
  readonly repo: Pick<RepositoryInfo, 'root' | 'branch'>;
  /** False where somebody is to be asked first whether the origin gets this branch. */
  readonly createsBranch: boolean;
}

/** The origin does not have the branch, and nobody was asked yet. */
export class NewBranchError extends Error {
  override readonly name = 'NewBranchError';

  constructor(
    readonly branch: NewBranch,
    message: string,
  ) {
    super(message);
  }
}

/** Refuses to go on with a branch: it has another commit by now, or another branch took its place. */
export function checkoutChanged(
  branch: string,
  checkedOut: string,
  language: MessageLanguage,
): unknown {
  const key = checkedOut === branch ? 'error.headChanged' : 'error.branchChanged';
  return refusal('head changed', gitSyncTranslator(language)(key, { branch }));
}

/** Refuses when what is checked out is not what somebody was told; an empty name tells nothing. */
export function assertNamedBranch(
  checkedOut: string,
  named: string | undefined,
  language: MessageLanguage,
): void {
  if (named && named !== checkedOut) throw checkoutChanged(named, checkedOut, language);
}

/** An origin without any branch waits for its first one. */
export async function assertMayCreateBranch(
  { repo, createsBranch, ...language }: PublicationContext,
  gitRunner: GitRunner,
): Promise<void> {
  if (createsBranch) return;
  const git = async (...args: string[]) =>
    (await runnerAt('fetch', gitRunner)(repo.root, args)).stdout;
  if ((await git('ls-remote', '--heads', 'origin')) === '') return;
  const { branch: name } = repo;
  // A branch that was deleted there is still remembered here.
  const published = [`--exclude=origin/${name}`, '--remotes=origin'];
  const commits = await git(
    'rev-list',
    '--count',
    '--ignore-missing',
    'HEAD',
    '--not',
    ...published,
    '--',
  );
  const message = gitSyncTranslator(language)('error.newBranch', { branch: name });
  throw failedAt('validate', new NewBranchError({ name, commits: Number(commits) }, message));
}
