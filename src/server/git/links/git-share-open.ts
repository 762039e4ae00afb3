import { setTimeout as delay } from 'node:timers/promises';
import type { WorktreeInfo } from '../../../types/repository.js';
import {
  EXTERNAL_COMMAND_STATES,
  type ExternalCommandState,
  externalCommandState,
  textProperty,
} from '../../external-command.js';
import { listGitWorktrees } from '../../repository/git-worktrees.js';
import { fetchBranch, isAncestor, remoteBranchRef } from '../git-branch.js';
import { gitConfirms, type GitRunner, runGitCommand } from '../git-command.js';
import { pathsWithOrigins } from '../git-selection.js';
import { readRepositoryChanges } from '../git-status.js';
import { fastForward } from '../move/fast-forward.js';
import { assertNoGitOperationInProgress } from '../sync/git-preflight.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';

const SHARED_BRANCH = 'main';
const SHARED_MAIN_REF = remoteBranchRef(SHARED_BRANCH);

const TRANSIENT_FETCH_STATES: readonly ExternalCommandState[] = [
  EXTERNAL_COMMAND_STATES.NETWORK_UNAVAILABLE,
  EXTERNAL_COMMAND_STATES.INTERRUPTED,
];
const DEFAULT_FETCH_RETRY_DELAY_MS = 500;

export type SharedMainWorktreeCheck =
  | {
      readonly ok: true;
      readonly state: 'ready';
      readonly worktrees: readonly WorktreeInfo[];
      readonly primary: WorktreeInfo;
    }
  | {
      readonly ok: false;
      readonly state: 'primary_missing';
      readonly worktrees: readonly WorktreeInfo[];
    }
  | {
      readonly ok: false;
      readonly state: 'primary_not_main';
      readonly worktrees: readonly WorktreeInfo[];
      readonly primary: WorktreeInfo;
      readonly branch: string;
    };

interface SharedFetchFailedState {
  readonly ok: false;
  readonly state: 'fetch_failed';
  readonly commandState: ExternalCommandState;
  readonly error: string;
}

/** How the primary worktree stands to the remote's main branch. */
interface SharedMainPosition {
  readonly head: string;
  readonly remoteHead: string;
  /** Everything changed here, committed or not yet known to Git. */
  readonly dirtyPaths: readonly string[];
}

export type SharedMainState =
  | SharedFetchFailedState
  | { readonly ok: false; readonly state: 'revision_missing' }
  | (SharedMainPosition & { readonly ok: false; readonly state: 'ahead' | 'diverged' })
  | (SharedMainPosition & { readonly ok: true; readonly state: 'ready' })
  | (SharedMainPosition & {
      readonly ok: true;
      readonly state: 'sync_required';
      readonly targetDirty: boolean;
      readonly incomingPaths?: readonly string[];
      readonly overlappingPaths?: readonly string[];
    })
  | (SharedMainPosition & {
      readonly ok: true;
      readonly state: 'behind_clean' | 'behind_dirty_disjoint';
      readonly incomingPaths: readonly string[];
    });

interface SharedMainOptions {
  readonly repoRoot: string;
  readonly file: string;
  readonly rev: string;
  readonly fetchRemote?: boolean;
  readonly gitRunner?: GitRunner | undefined;
  readonly fetchRetryDelayMs?: number;
  readonly wait?: (milliseconds: number) => Promise<unknown>;
}

export async function sharedMainWorktree(
  repoRoot: string,
  {
    readWorktrees = listGitWorktrees,
  }: { readonly readWorktrees?: (repoRoot: string) => Promise<readonly WorktreeInfo[]> } = {},
): Promise<SharedMainWorktreeCheck> {
  const worktrees = await readWorktrees(repoRoot);
  const primary = worktrees.find((worktree) => worktree.primary && worktree.available);
  if (!primary) return { ok: false, state: 'primary_missing', worktrees };
  if (primary.branch === SHARED_BRANCH) return { ok: true, state: 'ready', worktrees, primary };
  const branch = primary.branch || 'detached';
  return { ok: false, state: 'primary_not_main', worktrees, primary, branch };
}

export async function changedPaths(
  repoRoot: string,
  gitRunner: GitRunner = runGitCommand,
): Promise<string[]> {
  const changes = await readRepositoryChanges(repoRoot, gitRunner);
  const files = changes.map((change) => change.path);
  return [...new Set(pathsWithOrigins(files, changes))].sort();
}

async function fetchSharedMain({
  repoRoot,
  gitRunner = runGitCommand,
  fetchRetryDelayMs = DEFAULT_FETCH_RETRY_DELAY_MS,
  wait = delay,
}: SharedMainOptions): Promise<SharedFetchFailedState | null> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      await fetchBranch({ root: repoRoot }, SHARED_BRANCH, gitRunner);
      return null;
    } catch (error) {
      const commandState = externalCommandState(error);
      if (attempt > 1 || !TRANSIENT_FETCH_STATES.includes(commandState)) {
        const text = ['stderr', 'stdout', 'message']
          .map((name) => textProperty(error, name))
          .find(Boolean);
        return {
          ok: false,
          state: 'fetch_failed',
          commandState,
          error: (text ?? 'Git fetch failed').trim(),
        };
      }
      await wait(fetchRetryDelayMs);
    }
  }
}

/** What a rewritten branch has dropped is often on no disk but the sender's. */
async function hasCommit(repoRoot: string, id: string, gitRunner: GitRunner): Promise<boolean> {
  const args = ['rev-parse', '--quiet', '--verify', `${id}^{commit}`];
  return id !== '' && gitConfirms(gitRunner, repoRoot, args);
}

/** Tells whether a shared document can be opened here, or what has to happen first. */
export async function inspectSharedMain(options: SharedMainOptions): Promise<SharedMainState> {
  const { repoRoot, file, rev, fetchRemote = true, gitRunner = runGitCommand } = options;
  const commitId = async (name: string) =>
    (await gitRunner(repoRoot, ['rev-parse', name])).stdout.trim();
  const contains = (descendant: string, ancestor: string) =>
    isAncestor({ root: repoRoot }, ancestor, descendant, gitRunner);

  const fetchFailure = fetchRemote ? await fetchSharedMain(options) : null;
  if (fetchFailure) return fetchFailure;
  const isShared =
    (await hasCommit(repoRoot, rev, gitRunner)) && (await contains(SHARED_MAIN_REF, rev));
  if (!isShared) return { ok: false, state: 'revision_missing' };

  const [head, remoteHead, dirtyPaths] = await Promise.all([
    commitId('HEAD'),
    commitId(SHARED_MAIN_REF),
    changedPaths(repoRoot, gitRunner),
  ]);
  const position = { head, remoteHead, dirtyPaths };
  const targetDirty = dirtyPaths.includes(file);
  if (head === remoteHead) {
    return targetDirty
      ? { ok: true, state: 'sync_required', ...position, targetDirty }
      : { ok: true, state: 'ready', ...position };
  }

  const [isBehind, isAhead] = await Promise.all([
    contains(SHARED_MAIN_REF, head),
    contains('HEAD', remoteHead),
  ]);
  if (!isBehind) return { ok: false, state: isAhead ? 'ahead' : 'diverged', ...position };

  const difference = ['diff', '--name-only', '--no-renames', '-z', `HEAD..${SHARED_MAIN_REF}`];
  const { stdout } = await gitRunner(repoRoot, difference);
  const incomingPaths = stdout.split('\0').filter(Boolean);
  if (dirtyPaths.length === 0) {
    return { ok: true, state: 'behind_clean', ...position, incomingPaths };
  }
  const incoming = new Set(incomingPaths);
  const overlappingPaths = dirtyPaths.filter((path) => incoming.has(path));
  if (overlappingPaths.length === 0 && !targetDirty) {
    return { ok: true, state: 'behind_dirty_disjoint', ...position, incomingPaths };
  }
  return {
    ok: true,
    state: 'sync_required',
    ...position,
    targetDirty,
    incomingPaths,
    overlappingPaths,
  };
}

/** Inspects again for as long as the remote cannot be reached and the user wants to retry. */
export async function inspectSharedMainWithFetchRecovery({
  inspect = inspectSharedMain,
  promptFetchRetry,
  ...options
}: SharedMainOptions & {
  readonly inspect?: (options: SharedMainOptions) => Promise<SharedMainState>;
  readonly promptFetchRetry?: (state: SharedFetchFailedState) => Promise<boolean>;
}): Promise<SharedMainState> {
  for (;;) {
    const state = await inspect(options);
    if (state.state !== 'fetch_failed' || !(await promptFetchRetry?.(state))) return state;
  }
}

export async function fastForwardSharedMain(
  repoRoot: string,
  {
    gitRunner = runGitCommand,
    ...language
  }: MessageLanguage & { readonly gitRunner?: GitRunner | undefined } = {},
): Promise<void> {
  // The index, which is written anew, alone knows which files hold the marks of a conflict.
  await assertNoGitOperationInProgress({ repo: { root: repoRoot }, ...language }, gitRunner);
  const result = await fastForward({ repoRoot, commit: SHARED_MAIN_REF, gitRunner });
  if (!result.ok) throw result.error;
}
