import { lstat, readlink } from 'node:fs/promises';
import path from 'node:path';
import type { RepositoryChange } from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { hashFile, sha256 } from '../../hashes.js';
import { readAll } from '../../read-all.js';
import { isMissingEntry } from '../../repository/paths.js';
import { readCurrentHead } from '../git-branch.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { normalizeSelectedFiles, pathsWithOrigins } from '../git-selection.js';
import { readRepositoryChanges } from '../git-status.js';

/** What a worktree held at one moment; two of them tell whether it moved in between. */
export interface SyncGuardSnapshot {
  readonly head: string;
  /** Covers the changes that were watched, with the content of their files. */
  readonly fingerprint: string;
}

export interface WorktreeCapture extends SyncGuardSnapshot {
  /** Every change, also those that were not watched. */
  readonly changes: readonly RepositoryChange[];
}

type WorktreeDrift = 'none' | 'head_changed' | 'content_changed';

export interface GitSyncGuard {
  /** Watches the files given, and where they were renamed from; without any, the whole worktree. */
  capture(selection?: { readonly files?: readonly string[] }): Promise<WorktreeCapture>;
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

/** Tells a file's content and mode; a link is what it names, and a file that is gone is nothing. */
async function contentId(file: string): Promise<string> {
  try {
    const status = await lstat(file);
    if (status.isSymbolicLink()) return sha256(await readlink(file));
    if (!status.isFile()) return '';
    return `${status.mode} ${await hashFile(file)}`;
  } catch (error) {
    if (isMissingEntry(error)) return '';
    throw error;
  }
}

async function fingerprintOf(root: string, changes: readonly RepositoryChange[]): Promise<string> {
  const entries = await readAll(changes, async ({ rawStatus, path: file, oldPath = '' }) => [
    rawStatus,
    file,
    oldPath,
    await contentId(path.join(root, file)),
  ]);
  return sha256(entries.flat().join('\0'));
}

export function createGitSyncGuard({
  repo,
  gitRunner = runGitCommand,
}: {
  readonly repo: Pick<RepositoryInfo, 'root'>;
  readonly gitRunner?: GitRunner | undefined;
}): GitSyncGuard {
  const readChanges = () => readRepositoryChanges(repo.root, gitRunner);
  const currentHead = () => readCurrentHead(repo, gitRunner);

  return {
    currentHead,

    async capture({ files = [] } = {}) {
      const [changes, head] = await Promise.all([readChanges(), currentHead()]);
      const paths = new Set(pathsWithOrigins(normalizeSelectedFiles(files), changes));
      const watched =
        paths.size === 0 ? changes : changes.filter(({ path: file }) => paths.has(file));
      return {
        head,
        fingerprint: await fingerprintOf(repo.root, watched),
        changes,
      };
    },

    async isWorktreeClean() {
      return (await readChanges()).length === 0;
    },
  };
}
