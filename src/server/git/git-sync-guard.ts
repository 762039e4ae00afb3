import { lstat, readlink } from 'node:fs/promises';
import path from 'node:path';
import type { RepositoryChange } from '../../types/git.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { hashFile, sha256 } from '../hashes.js';
import { isMissingEntry } from '../repository/paths.js';
import { readCurrentHead } from './git-branch.js';
import { type GitRunner, literalPath, runGitCommand } from './git-command.js';
import { normalizeSelectedFiles, pathsWithOrigins } from './git-selection.js';
import { GIT_STATUS_ARGUMENTS, repositoryChangesFromPorcelain } from './git-status.js';

/** What a worktree held at one moment; two of them tell whether it moved in between. */
export interface SyncGuardSnapshot {
  readonly head: string;
  readonly fingerprint: string;
}

export type WorktreeDrift = 'none' | 'head_changed' | 'content_changed';

export interface CaptureSelection {
  /** Names the old path of a selected rename. */
  readonly changes?: readonly RepositoryChange[];
  /** None means the whole worktree. */
  readonly files?: readonly string[];
}

export interface GitSyncGuard {
  capture(selection?: CaptureSelection): Promise<SyncGuardSnapshot>;
  currentHead(): Promise<string>;
  isWorktreeClean(): Promise<boolean>;
}

export function syncStateDriftKind(
  baseline?: SyncGuardSnapshot,
  current?: SyncGuardSnapshot,
): WorktreeDrift {
  if (baseline?.head !== current?.head) return 'head_changed';
  return baseline?.fingerprint === current?.fingerprint ? 'none' : 'content_changed';
}

/** Whether the worktree moved since it was captured. */
export async function hasDrifted(
  guard: GitSyncGuard,
  baseline: SyncGuardSnapshot,
): Promise<boolean> {
  return syncStateDriftKind(baseline, await guard.capture()) !== 'none';
}

/** A file that vanished since Git listed it has no content; the next capture tells the difference. */
async function untrackedContentId(file: string): Promise<string> {
  try {
    if ((await lstat(file)).isSymbolicLink()) return sha256(await readlink(file));
    return await hashFile(file);
  } catch (error) {
    if (isMissingEntry(error)) return '';
    throw error;
  }
}

export function createGitSyncGuard({
  repo,
  gitRunner = runGitCommand,
}: {
  readonly repo: Pick<RepositoryInfo, 'root'>;
  readonly gitRunner?: GitRunner | undefined;
}): GitSyncGuard {
  const git = async (...args: string[]) => (await gitRunner(repo.root, args)).stdout;
  const currentHead = () => readCurrentHead(repo, gitRunner);

  return {
    currentHead,

    async capture({ changes = [], files = [] } = {}) {
      const paths = pathsWithOrigins(normalizeSelectedFiles(files), changes).map(literalPath);
      const head = await currentHead();
      const status = await git(...GIT_STATUS_ARGUMENTS, '--', ...paths);
      const difference = await git(
        'diff',
        '--binary',
        '--no-ext-diff',
        '--no-textconv',
        'HEAD',
        '--',
        ...paths,
      );
      const untracked: string[] = [];
      for (const change of repositoryChangesFromPorcelain(status)) {
        if (change.status !== 'untracked') continue;
        const id = await untrackedContentId(path.join(repo.root, change.path));
        untracked.push(change.path, id);
      }
      return { head, fingerprint: sha256([status, difference, ...untracked].join('\0')) };
    },

    async isWorktreeClean() {
      return repositoryChangesFromPorcelain(await git(...GIT_STATUS_ARGUMENTS)).length === 0;
    },
  };
}
