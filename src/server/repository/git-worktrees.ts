import { realpath, stat } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { WorktreeInfo } from '../../types/repository.js';
import {
  EXTERNAL_COMMAND_STATES,
  ExternalCommandOutputError,
  externalCommandState,
  externalCommandOutput,
} from '../external-command.js';
import { gitConfirms, type GitOptions, type GitRunner, runGitCommand } from '../git/git-command.js';
import { sha256 } from '../hashes.js';
import { pathExists } from './paths.js';

type WorktreeBranch =
  | { readonly branch: string; readonly created: false }
  | { readonly branch: string; readonly created: true; readonly head: string };

type WorktreeRecord = Pick<
  WorktreeInfo,
  'root' | 'name' | 'head' | 'branch' | 'detached' | 'bare' | 'locked' | 'prunable'
>;

const PROTECTION_BRANCH_ATTEMPTS = 100;

export function worktreeIdForPath(worktreePath: string): string {
  return sha256(path.resolve(worktreePath)).slice(0, 16);
}

export function worktreeDisplayName(root: string): string {
  const segments = root.replaceAll('\\', '/').split('/').filter(Boolean);
  const container = segments.findLastIndex(
    (segment) => segment === 'worktrees' || segment === '.worktrees',
  );
  return container < 0 ? (segments.at(-1) ?? '') : segments.slice(container + 1).join('/');
}

/** The path with the user's home folder written as "~". */
export function worktreeDisplayPath(root: string, homeDirectory = os.homedir()): string {
  const shown = root.replaceAll('\\', '/');
  const home = homeDirectory.replaceAll('\\', '/').replace(/\/+$/, '');
  if (shown === '' || home === '') return root;
  const comparable = (text: string) => (/^[A-Za-z]:\//.test(shown) ? text.toLowerCase() : text);
  if (comparable(shown) === comparable(home)) return '~';
  return comparable(shown).startsWith(`${comparable(home)}/`)
    ? `~${shown.slice(home.length)}`
    : root;
}

export function parseGitWorktreeList(output: string): WorktreeRecord[] {
  const hasNulls = output.includes('\0');
  const records = hasNulls ? output.split('\0\0') : output.trimEnd().split(/(?:\r?\n){2,}/);
  return records.flatMap((record) => {
    const fields = new Map<string, string>();
    for (const field of record.split(hasNulls ? '\0' : /\r?\n/)) {
      const [key = '', ...value] = field.split(' ');
      if (key !== '') fields.set(key, value.join(' '));
    }
    const root = fields.get('worktree');
    if (!root) return [];
    const branch = (fields.get('branch') ?? '').replace(/^refs\/heads\//, '');
    return {
      root,
      name: worktreeDisplayName(root),
      head: fields.get('HEAD') ?? '',
      branch,
      detached: fields.has('detached') || branch === '',
      bare: fields.has('bare'),
      locked: fields.has('locked'),
      prunable: fields.has('prunable'),
    };
  });
}

/** The worktree, or the primary one where it was removed: agents do that once theirs is merged. */
export async function remainingWorktree(root: string, primaryRoot: string): Promise<string> {
  return (await pathExists(path.join(root, '.git'))) ? root : primaryRoot;
}

export async function canonicalPath(folder: string): Promise<string> {
  return realpath(folder).catch(() => path.resolve(folder));
}

async function isFolder(folder: string): Promise<boolean> {
  return stat(folder).then(
    (status) => status.isDirectory(),
    () => false,
  );
}

async function worktreeListOutput(repoRoot: string, gitRunner: GitRunner): Promise<string> {
  try {
    return (await gitRunner(repoRoot, ['worktree', 'list', '--porcelain', '-z'])).stdout;
  } catch (error) {
    if (externalCommandState(error) !== EXTERNAL_COMMAND_STATES.UNSUPPORTED) throw error;
    return (await gitRunner(repoRoot, ['worktree', 'list', '--porcelain'])).stdout;
  }
}

export async function listGitWorktrees(
  repoRoot: string,
  { gitRunner = runGitCommand }: GitOptions = {},
): Promise<WorktreeInfo[]> {
  const records = parseGitWorktreeList(await worktreeListOutput(repoRoot, gitRunner));
  if (records.length === 0) {
    throw new ExternalCommandOutputError(
      'git',
      ['worktree', 'list', '--porcelain'],
      'output without a worktree record',
    );
  }
  const askedRoot = await canonicalPath(repoRoot);
  const roots = await Promise.all(records.map(({ root }) => canonicalPath(root)));
  // Git names its own folder in place of a worktree that has it elsewhere, as submodules do.
  if (!roots.includes(askedRoot)) roots[0] = askedRoot;
  return Promise.all(
    records.map(async (record, index): Promise<WorktreeInfo> => {
      const root = roots[index] ?? record.root;
      return {
        ...record,
        root,
        name: worktreeDisplayName(root),
        primary: index === 0,
        current: root === askedRoot,
        id: worktreeIdForPath(root),
        available: !record.bare && !record.prunable && (await isFolder(root)),
      };
    }),
  );
}

export async function gitCommonDirectory(
  repoRoot: string,
  { gitRunner = runGitCommand }: GitOptions = {},
): Promise<string> {
  const args = ['rev-parse', '--git-common-dir'];
  const folder = (await gitRunner(repoRoot, args)).stdout.replace(/\r?\n$/, '');
  if (folder === '' || /[\r\n\0]/.test(folder)) {
    throw new ExternalCommandOutputError('git', args, 'an invalid Git common directory');
  }
  return path.resolve(repoRoot, folder);
}

/** The checked-out branch, also one without commits; empty while HEAD is detached. */
export async function currentWorktreeBranch(
  repoRoot: string,
  { gitRunner = runGitCommand }: GitOptions = {},
): Promise<string> {
  return (await gitRunner(repoRoot, ['branch', '--show-current'])).stdout.trim();
}

export function generatedDetachedBranchName(head: string, date = new Date()): string {
  const [day = '', time = ''] = date
    .toISOString()
    .replaceAll(/[-:]|\..*$/g, '')
    .split('T');
  return `corvane/detached-${head.slice(0, 7) || 'unknown'}-${day}-${time}`;
}

async function availableBranchName(
  repoRoot: string,
  base: string,
  gitRunner: GitRunner,
): Promise<string> {
  for (let attempt = 1; attempt <= PROTECTION_BRANCH_ATTEMPTS; attempt += 1) {
    const candidate = attempt === 1 ? base : `${base}-${attempt}`;
    const args = ['show-ref', '--verify', '--quiet', `refs/heads/${candidate}`];
    if (!(await gitConfirms(gitRunner, repoRoot, args))) return candidate;
  }
  throw new Error('Could not allocate an Corvane protection branch name.');
}

/** Whether Git waits for the user in the middle of a rebase or the like, and keeps HEAD for itself. */
function isOperationInProgress(error: unknown): boolean {
  const phrase = /cannot switch branch|resolve your current index first/i;
  return phrase.test(externalCommandOutput(error));
}

/**
 * Makes sure that a write has a branch to land on: commits on a detached HEAD get lost. While an
 * operation waits for the user, Git itself goes back to the branch, and the answer names none.
 */
export async function ensureWorktreeBranch(
  repoRoot: string,
  {
    gitRunner = runGitCommand,
    now = () => new Date(),
  }: GitOptions & { readonly now?: () => Date } = {},
): Promise<WorktreeBranch> {
  const current = await currentWorktreeBranch(repoRoot, { gitRunner });
  if (current !== '') return { branch: current, created: false };
  const head = (await gitRunner(repoRoot, ['rev-parse', 'HEAD'])).stdout.trim();
  const base = generatedDetachedBranchName(head, now());
  const branch = await availableBranchName(repoRoot, base, gitRunner);
  try {
    await gitRunner(repoRoot, ['switch', '-c', branch]);
  } catch (error) {
    // It may have been stopped after it had done its work.
    if ((await currentWorktreeBranch(repoRoot, { gitRunner })) !== branch) {
      // Each further try would leave one more.
      const remove = ['update-ref', '-d', `refs/heads/${branch}`, head];
      await gitRunner(repoRoot, remove).catch(() => undefined);
      if (!isOperationInProgress(error)) throw error;
      return { branch: '', created: false };
    }
  }
  return { branch, created: true, head };
}
