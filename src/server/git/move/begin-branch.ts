import { rm } from 'node:fs/promises';
import path from 'node:path';
import { isExternalCommandExit, textProperty } from '../../external-command.js';
import { entryStatus } from '../../repository/entry-types.js';
import { isFolderView } from '../../repository/file-record.js';
import { worktreeGitFolder } from '../../repository/head-files.js';
import { whenFree } from '../../when-free.js';
import { queueWrite } from '../../write-queue.js';
import { firstNames } from '../conflict.js';
import type { GitCommandRunner } from '../git-command.js';
import { resetIndex } from '../git-index.js';
import { withTemporaryFolder } from '../temporary-folder.js';
import { keepIgnored, listIgnoredFiles } from './ignored-files.js';
import { NoPlaceError } from './incoming-files.js';

/** What stands where a file is to come: at its place, or as a file on the way to it. */
function entryInTheWay(repoRoot: string, file: string): string[] {
  if (entryStatus(path.join(repoRoot, file))) return [file];
  const folder = path.posix.dirname(file);
  if (folder === '.') return [];
  const isFolder = entryStatus(path.join(repoRoot, folder))?.isDirectory() ?? false;
  return isFolder ? [] : entryInTheWay(repoRoot, folder);
}

/** Git replaces ignored files without a word, and theirs is the only copy. */
export async function assertNothingIgnored(
  repoRoot: string,
  found: readonly string[],
  run: GitCommandRunner,
): Promise<void> {
  if (found.length === 0) return;
  const options = { input: found.map((file) => `./${file}\0`).join('') };
  try {
    const { stdout } = await run(repoRoot, ['check-ignore', '-z', '--stdin'], options);
    const [ignored = ''] = stdout.split('\0', 1);
    throw new NoPlaceError('ignoredName', ignored.slice('./'.length));
  } catch (error) {
    if (!isExternalCommandExit(error, 1)) throw error;
  }
}

/**
 * Lets a branch without commits begin with those of others. There is nothing to move from, so Git itself
 * brings the files, and refuses when one would replace a file that it sees. What it does not see is
 * kept here first, and stays private whatever the new ignore rules say.
 */
export async function beginBranch(
  repoRoot: string,
  commit: string,
  run: GitCommandRunner,
): Promise<void> {
  const tree = await run(repoRoot, ['ls-tree', '-r', '--name-only', '-z', commit]);
  const files = tree.stdout.split('\0').filter(Boolean);
  const found = [...new Set(files.flatMap((file) => entryInTheWay(repoRoot, file)))];
  const inTheWay = found.filter((file) => !isFolderView(file));
  await assertNothingIgnored(repoRoot, inTheWay, run);
  const present = path.join(worktreeGitFolder(repoRoot), 'index');
  const ignored = await listIgnoredFiles({ repoRoot, run, indexPath: present });
  await withTemporaryFolder(async (folder) => {
    const next = { repoRoot, run, indexPath: path.join(folder, 'index') };
    // Of files that it shall not look for on the disk, Git reads the rules out of the index.
    const skipped = files.filter((file) => path.posix.basename(file) === '.gitignore');
    await resetIndex(next, commit, { assumedUnchanged: [], takenOut: [], skipped });
    await keepIgnored(next, ignored);
  });
  const merge = async () => {
    const views = found.filter(isFolderView);
    for (const file of views) await whenFree(() => rm(path.join(repoRoot, file), { force: true }));
    await run(repoRoot, ['merge', '--quiet', '--ff-only', commit]);
  };
  await queueWrite(repoRoot, merge).catch((error: unknown) => {
    if (!/would be overwritten by merge/.test(textProperty(error, 'stderr'))) throw error;
    throw new NoPlaceError('sameName', firstNames(inTheWay));
  });
}
