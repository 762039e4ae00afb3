import { lstat, realpath, unlink } from 'node:fs/promises';
import path from 'node:path';
import { type GitRunner, literalPath, runGitCommand } from '../git/git-command.js';
import { GIT_STATUS_ARGUMENTS, repositoryChangesFromPorcelain } from '../git/git-status.js';
import { GITKEEP_FILENAME } from '../repository/file-record.js';
import { whenFree } from '../when-free.js';
import { queueWrite } from '../write-queue.js';
import { normalizeRelativePath } from './entries.js';

export interface ManagedPlaceholders {
  /** The placeholders that this server made; see `managedPlaceholderKey`. */
  readonly managedPlaceholders?: Set<string> | undefined;
}

/** The name of a placeholder in the set of those that a server made and may remove again. */
export function managedPlaceholderKey(root: string, markerPath: string): string {
  return `${root}\0${markerPath}`;
}

async function isUntracked(root: string, file: string, gitRunner: GitRunner): Promise<boolean> {
  const { stdout } = await gitRunner(root, [...GIT_STATUS_ARGUMENTS, '--', literalPath(file)]);
  const [change] = repositoryChangesFromPorcelain(stdout);
  return change?.path === file && change.rawStatus === '??';
}

/**
 * Removes the placeholder beside a new document, if this server made it and nobody has given it a
 * purpose of its own since. Answers whether it did; it never fails.
 */
export async function cleanupManagedDirectoryPlaceholder({
  repoRoot,
  createdPath,
  gitRunner = runGitCommand,
  managedPlaceholders,
}: ManagedPlaceholders & {
  readonly repoRoot: string;
  readonly createdPath: string;
  readonly gitRunner?: GitRunner | undefined;
}): Promise<boolean> {
  try {
    const root = await realpath(repoRoot);
    const folder = path.posix.dirname(normalizeRelativePath(createdPath, 'en'));
    const markerPath = path.posix.join(folder, GITKEEP_FILENAME);
    // Whatever comes next, this server is done with the placeholder.
    if (!managedPlaceholders?.delete(managedPlaceholderKey(root, markerPath))) return false;
    if (!(await isUntracked(root, markerPath, gitRunner))) return false;
    const marker = path.join(root, markerPath);
    return await queueWrite(marker, async () => {
      const status = await lstat(marker);
      if (!status.isFile() || status.size > 0) return false;
      await whenFree(() => unlink(marker));
      return true;
    });
  } catch {
    return false;
  }
}
