import { access, lstat, realpath } from 'node:fs/promises';
import path from 'node:path';
import type { RepositoryInfo, WorktreeInfo } from '../../types/repository.js';
import {
  EXTERNAL_COMMAND_STATES,
  externalCommandOutput,
  externalCommandState,
  isExternalCommandExit,
} from '../external-command.js';
import { gitCommandReportsMissingRepository, GitRepositoryNotFoundError } from '../git-errors.js';
import { runGitCommand } from '../git/git-command.js';
import { visibleStatus } from './entry-types.js';
import {
  currentWorktreeBranch,
  gitCommonDirectory,
  listGitWorktrees,
  worktreeIdForPath,
} from './git-worktrees.js';
import {
  githubBlobRootOfRemote,
  githubRepositoryIdentityFromRemote,
  githubRepositoryUrl,
} from './github-remote.js';
import { worktreeGitFolder } from './head-files.js';
import { isMissingEntry, type OpenablePath } from './paths.js';

const DEFAULT_DOCUMENTS = ['AGENTS.md', 'README.md', 'CONTEXT.md'] as const;

type InitialFile = Pick<OpenablePath, 'relativePath'> | null;

async function defaultDocument(repoRoot: string): Promise<string> {
  for (const name of DEFAULT_DOCUMENTS) {
    // A link is another name for instructions that stand elsewhere, not a place to begin.
    const entry = await lstat(path.join(repoRoot, name)).catch(() => null);
    if (entry?.isFile()) return name;
  }
  return 'README.md';
}

/**
 * Git lists linked worktrees by their paths: beside a bare repository, one that an agent adds would
 * give it another name.
 */
function oldestWorktree(worktrees: readonly WorktreeInfo[]): WorktreeInfo | undefined {
  const madeAt = ({ root }: WorktreeInfo): number =>
    visibleStatus(path.join(worktreeGitFolder(root), 'commondir'))?.mtimeMs ?? Infinity;
  return worktrees
    .filter((worktree) => !worktree.bare)
    .sort((one, other) => madeAt(one) - madeAt(other))[0];
}

export async function createRepositoryInfo(
  repoRoot: string,
  initialFile: InitialFile = null,
): Promise<RepositoryInfo> {
  // Git tells of a missing folder too.
  const root = await realpath(repoRoot).catch(() => repoRoot);
  const [worktrees, commonDir, remote, defaultFile] = await Promise.all([
    listGitWorktrees(root),
    gitCommonDirectory(root),
    readOrigin(root).catch(() => ''),
    initialFile?.relativePath ?? defaultDocument(root),
    // A bare repository answers all the rest.
    runGitCommand(root, ['rev-parse', '--show-toplevel']),
  ]).catch((error: unknown) => {
    if (!gitCommandReportsMissingRepository(error)) throw error;
    throw new GitRepositoryNotFoundError(repoRoot, { cause: error });
  });
  const [first] = worktrees;
  const current = worktrees.find((worktree) => worktree.current) ?? first;
  const primary = first?.bare ? oldestWorktree(worktrees) : first;
  if (!current || !primary) throw new GitRepositoryNotFoundError(repoRoot);
  const id = path.basename(primary.root);
  return {
    id,
    name: id,
    root,
    defaultFile,
    branch: current.branch,
    detached: current.branch === '',
    head: current.head,
    worktreeId: worktreeIdForPath(root),
    worktreeName: current.name,
    repositoryRoot: primary.root,
    commonDir,
    githubBlobRoot: githubBlobRootOfRemote(remote, current.branch || current.head),
  };
}

/** The record of a folder without asking Git. */
export function createRepository(
  repoRoot: string,
  initialFile: InitialFile = null,
  branch = 'main',
  blobRoot: string | null = null,
): RepositoryInfo {
  const id = path.basename(repoRoot);
  return {
    id,
    name: id,
    root: repoRoot,
    defaultFile: initialFile?.relativePath ?? '',
    branch,
    detached: branch === '',
    head: '',
    worktreeId: worktreeIdForPath(repoRoot),
    worktreeName: id,
    repositoryRoot: repoRoot,
    commonDir: '',
    githubBlobRoot: blobRoot,
  };
}

export function canEditRepository(
  repo: RepositoryInfo | null | undefined,
  isLocalRequest: boolean,
): boolean {
  return Boolean(repo) && isLocalRequest;
}

export async function currentBranch(repoRoot: string): Promise<string> {
  return currentWorktreeBranch(repoRoot);
}

export async function currentBranchOrFallback(
  repo: Pick<RepositoryInfo, 'root' | 'branch'>,
): Promise<string> {
  return currentBranch(repo.root).catch(() => repo.branch);
}

export async function currentHead(repoRoot: string): Promise<string> {
  return (await runGitCommand(repoRoot, ['rev-parse', 'HEAD'])).stdout.trim();
}

export async function readOrigin(repoRoot: string): Promise<string> {
  return (await runGitCommand(repoRoot, ['remote', 'get-url', 'origin'])).stdout;
}

export async function githubBlobRoot(repoRoot: string, ref: string): Promise<string | null> {
  return readOrigin(repoRoot).then(
    (remote) => githubBlobRootOfRemote(remote, ref),
    () => null,
  );
}

interface GithubRepositorySearch {
  /** Find this worktree of the repository instead of the candidate itself. */
  readonly worktree?: string;
  readonly originReader?: (folder: string) => Promise<string>;
  readonly readWorktrees?: (folder: string) => Promise<readonly WorktreeInfo[]>;
  readonly candidateAccess?: (folder: string) => Promise<void>;
}

/** The first candidate folder whose `origin` is the repository, or an empty text. */
export async function findGithubRepositoryRoot(
  repository: string,
  candidates: readonly string[],
  {
    worktree = '',
    originReader = readOrigin,
    readWorktrees = listGitWorktrees,
    candidateAccess = access,
  }: GithubRepositorySearch = {},
): Promise<string> {
  const expected = githubRepositoryIdentityFromRemote(githubRepositoryUrl(repository));
  if (expected === '') return '';
  for (const candidate of new Set(candidates.filter(Boolean))) {
    if (!(await isReachable(candidate, candidateAccess))) continue;
    try {
      if (githubRepositoryIdentityFromRemote(await originReader(candidate)) !== expected) continue;
      if (worktree === '') return candidate;
      const worktrees = await readWorktrees(candidate);
      const found = worktrees.find((entry) => entry.available && entry.id === worktree);
      if (found) return found.root;
    } catch (error) {
      if (!tellsOtherRepository(error)) throw error;
    }
  }
  return '';
}

async function isReachable(
  folder: string,
  candidateAccess: (folder: string) => Promise<void>,
): Promise<boolean> {
  try {
    await candidateAccess(folder);
    return true;
  } catch (error) {
    if (isMissingEntry(error)) return false;
    throw error;
  }
}

/** Whether a Git failure only says that the folder is not the repository looked for. */
function tellsOtherRepository(error: unknown): boolean {
  return (
    externalCommandState(error) === EXTERNAL_COMMAND_STATES.INVALID_CONTEXT ||
    (isExternalCommandExit(error, 2, 128) && /no such remote/i.test(externalCommandOutput(error)))
  );
}
