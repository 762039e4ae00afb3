import { link, rename, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isExistingEntry } from '../../repository/paths.js';
import { whenFree } from '../../when-free.js';
import { copyIndex } from '../git-index.js';

/**
 * Git's own lock: while it is held nobody can stage, commit or switch the branch. The lock is also
 * the file of the next index, which so takes the old one's place as a whole.
 */
export interface IndexLock {
  fill(indexPath: string): Promise<void>;
  install(): Promise<void>;
  release(): Promise<void>;
}

/** Editors refresh the index all the time, for some milliseconds each. */
const ATTEMPTS = 40;
const PAUSE_MS = 50;

const lockPath = (gitFolder: string) => path.join(gitFolder, 'index.lock');
/** The lock's second name tells whose it is, also when its process was killed. */
const ownName = (folder: string) => path.join(folder, 'index.lock');

function heldLock(gitFolder: string): IndexLock {
  const lock = lockPath(gitFolder);
  return {
    fill: (indexPath) => copyIndex(indexPath, lock),
    install: () => whenFree(() => rename(lock, path.join(gitFolder, 'index'))),
    release: () => whenFree(() => rm(lock, { force: true })),
  };
}

function lockedFailure(lock: string, cause: unknown): Error {
  const message = `Another Git process seems to be running in this repository. If there is none, one was stopped and left this file, which can be removed: ${lock}`;
  return new Error(message, { cause });
}

/** Takes the lock for a move with a folder of its own in Git's. */
export async function lockIndex(gitFolder: string, folder: string): Promise<IndexLock> {
  await writeFile(ownName(folder), '');
  for (let attempt = 1; ; attempt += 1) {
    try {
      await link(ownName(folder), lockPath(gitFolder));
      return heldLock(gitFolder);
    } catch (error) {
      if (!isExistingEntry(error)) throw error;
      if (attempt === ATTEMPTS) throw lockedFailure(lockPath(gitFolder), error);
      await wait(PAUSE_MS);
    }
  }
}

/** The lock of a move that was killed, or null when it is gone or somebody else's. */
export async function findIndexLock(gitFolder: string, folder: string): Promise<IndexLock | null> {
  try {
    const [lock, own] = await Promise.all([stat(lockPath(gitFolder)), stat(ownName(folder))]);
    return lock.ino === own.ino ? heldLock(gitFolder) : null;
  } catch {
    return null;
  }
}
