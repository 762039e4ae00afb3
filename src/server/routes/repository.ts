import type { IncomingMessage } from 'node:http';
import { shareRuns } from '../../../public/share-runs.js';
import type {
  FileTreePayload,
  FrontmatterFacetsPayload,
  PublicRepository,
  PublicWorktree,
  RepositoryListPayload,
  RepositoryStatePayload,
  WorktreeListPayload,
} from '../../types/repository-payloads.js';
import type { RepositoryInfo, WorktreeInfo } from '../../types/repository.js';
import type { GitOptions } from '../git/git-command.js';
import { canEditRequest } from '../http/access-checks.js';
import { sendJoinedJson, sendJson } from '../http/answers.js';
import { frontmatterFacetsPayload } from '../repository/frontmatter-facets.js';
import { frontmatterFilterProfile } from '../repository/frontmatter-rules.js';
import {
  listGitWorktrees,
  remainingWorktree,
  worktreeDisplayPath,
} from '../repository/git-worktrees.js';
import { canEditRepository } from '../repository/repositories.js';
import { buildFileTree } from '../repository/tree.js';
import type { ServerContext } from '../server-context.js';
import { localRequestRepository, type Route, type RouteTable } from './route.js';

function publicRepository(repo: RepositoryInfo, canEdit: boolean): PublicRepository {
  const { id, name, defaultFile, branch, detached, worktreeId, worktreeName, githubBlobRoot } =
    repo;
  return {
    id,
    name,
    defaultFile,
    branch,
    detached,
    worktreeId,
    worktreeName,
    githubBlobRoot,
    canEdit,
  };
}

function publicWorktree({ bare: _bare, ...worktree }: WorktreeInfo): PublicWorktree {
  return { ...worktree, displayRoot: worktreeDisplayPath(worktree.root) };
}

/** One that was removed while it is shown still leads to the others. */
async function shownWorktrees(
  repo: RepositoryInfo,
  options: GitOptions,
): Promise<readonly WorktreeInfo[]> {
  const { root, repositoryRoot, worktreeId: id, worktreeName: name, head, branch, detached } = repo;
  const remainingRoot = await remainingWorktree(root, repositoryRoot);
  const worktrees = await listGitWorktrees(remainingRoot, options);
  const available = worktrees.filter((worktree) => worktree.available);
  if (remainingRoot === root) return available;
  const state = { bare: false, locked: false, prunable: true, primary: false, available: false };
  return [
    ...available.map((worktree) => ({ ...worktree, current: false })),
    { root, id, name, head, branch, detached, ...state, current: true },
  ];
}

function statePayload(repo: RepositoryInfo, request: IncomingMessage): RepositoryStatePayload {
  const { id, branch, detached } = repo;
  return { repo: id, branch, detached, canEdit: canEditRepository(repo, canEditRequest(request)) };
}

/**
 * Answers what takes long to find out and is large: requests that come together share one run, and
 * its bytes.
 */
function sharedAnswer<Payload extends RepositoryStatePayload>(
  find: (repoRoot: string) => Promise<Omit<Payload, keyof RepositoryStatePayload>>,
): Route {
  const runs = new WeakMap<ServerContext, (repoRoot: string) => Promise<Uint8Array>>();
  return async (exchange) => {
    const { context, request, response } = exchange;
    const repo = await localRequestRepository(exchange);
    const run =
      runs.get(context) ??
      shareRuns(async (repoRoot: string) =>
        new TextEncoder().encode(JSON.stringify(await find(repoRoot))),
      );
    runs.set(context, run);
    sendJoinedJson(response, statePayload(repo, request), await run(repo.root));
  };
}

/** What the page asks about the repository as a whole. */
export const repositoryRoutes: RouteTable = {
  '/api/repos': async (exchange) => {
    const repo = await localRequestRepository(exchange);
    const { branch, canEdit } = statePayload(repo, exchange.request);
    const repositories = [publicRepository(repo, canEdit)];
    const answer: RepositoryListPayload = { currentRepo: repo.id, repositories, branch, canEdit };
    sendJson(exchange.response, 200, answer);
  },

  '/api/worktrees': async (exchange) => {
    const repo = await localRequestRepository(exchange);
    const { gitRunner, desktopPreferences } = exchange.context;
    const worktrees = await shownWorktrees(repo, { gitRunner });
    const answer: WorktreeListPayload = {
      repository: repo.name,
      currentWorktreeId: repo.worktreeId,
      canSwitch: desktopPreferences !== null,
      worktrees: worktrees.map(publicWorktree),
    };
    sendJson(exchange.response, 200, answer);
  },

  '/api/tree': sharedAnswer<FileTreePayload>(async (repoRoot) => ({
    frontmatterAllowedKeys: (await frontmatterFilterProfile(repoRoot)).allowedKeys,
    tree: await buildFileTree(repoRoot),
  })),

  '/api/frontmatter-facets': sharedAnswer<FrontmatterFacetsPayload>(frontmatterFacetsPayload),
};
