import { HttpStatusError } from '../http-status-error.js';
import type { BranchStatePayload, RepositoryInfo } from '../types/repository.js';
import { ensureWorktreeBranch } from './repository/git-worktrees.js';
import { githubBlobRoot } from './repository/repositories.js';
import type { ServerContext } from './server-context.js';
import { queueGitOperation } from './write-queue.js';

/** The branch after a write was prepared. */
interface BranchState {
  readonly repo: RepositoryInfo;
  readonly created: boolean;
}

/**
 * The repository a request is about, as it was when the server started. The request may also name
 * its worktree: after a switch the old page still lives for a moment and would save one worktree's
 * text into the other.
 */
export function servedRepository(
  { searchParams }: URL,
  { repository }: ServerContext,
): RepositoryInfo {
  const id = searchParams.get('repo') || repository.id;
  const worktree = searchParams.get('worktree') || repository.worktreeId;
  if (id !== repository.id || worktree !== repository.worktreeId) {
    const asked = id === repository.id ? worktree : id;
    const message = `Repository is not available: ${asked}`;
    throw new HttpStatusError(404, message, 'repository_unavailable');
  }
  return repository;
}

/** The repository a request is about, with the branch and head that it has now. */
export async function requestRepository(url: URL, context: ServerContext): Promise<RepositoryInfo> {
  return context.withRuntimeBranch(servedRepository(url, context));
}

export function documentFileFromRequest({ searchParams }: URL, repo: RepositoryInfo): string {
  const file = searchParams.get('file') || repo.defaultFile;
  if (!file) throw new HttpStatusError(400, 'No document selected.');
  return file;
}

export function previewLocaleFromRequest({ searchParams }: URL): 'en' | 'zh-CN' {
  return searchParams.get('locale') === 'zh-CN' ? 'zh-CN' : 'en';
}

/** Before the first write on a detached HEAD a branch is made, or the work would be lost. */
export async function ensureRepositoryWriteBranch(
  repo: RepositoryInfo,
  context: ServerContext,
): Promise<BranchState> {
  if (repo.branch && !repo.detached) return { repo, created: false };
  const { gitRunner } = context;
  // Writes that come together take turns, and the later ones find the branch of the first.
  const { branch, created } = await queueGitOperation(repo.root, () =>
    ensureWorktreeBranch(repo.root, { gitRunner }),
  );
  if (!created) return { repo: { ...repo, branch, detached: branch === '' }, created };
  const blobRoot = (await githubBlobRoot(repo.root, branch)) ?? repo.githubBlobRoot;
  const onBranch = { ...repo, branch, detached: false, githubBlobRoot: blobRoot };
  context.repository = onBranch;
  return { repo: onBranch, created };
}

/** A write calls it once, after its checks and before its first change; it gives the record to use. */
export type BeforeWrite = () => Promise<RepositoryInfo>;

/** Adds to a write's answer the branch that it went to. */
export async function withWriteBranch<Payload extends object>(
  repo: RepositoryInfo,
  context: ServerContext,
  write: (beforeWrite: BeforeWrite) => Promise<Payload>,
): Promise<Payload & BranchStatePayload> {
  let state: BranchState = { repo, created: false };
  const payload = await write(async () => {
    state = await ensureRepositoryWriteBranch(repo, context);
    return state.repo;
  });
  return { ...payload, ...branchStatePayload(state) };
}

export function branchStatePayload({ repo, created }: BranchState): BranchStatePayload {
  return { branch: repo.branch, branchCreated: created };
}
