import { lstat, mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { isMissingEntry } from '../repository/paths.js';
import { runGitCommand } from './git-command.js';
import type { SnapshotCommandRunner } from './git-immutable-snapshot.js';
import { pathsFromFile, withTextFile } from './git-text-file.js';

async function entryKind(file: string): Promise<'none' | 'file' | 'folder'> {
  try {
    return (await lstat(file)).isDirectory() ? 'folder' : 'file';
  } catch (error) {
    if (isMissingEntry(error)) return 'none';
    throw error;
  }
}

/**
 * Git changes files one by one, and a full disk or a locked folder stops it halfway: some files are
 * then missing, cut off or those of the other commit. This brings all of them to one of the two
 * commits, and rejects when it cannot. Answers the files that somebody else saved meanwhile; they
 * stay as they are.
 */
export async function settleInterruptedWrite({
  repoRoot,
  wanted,
  other,
  commandRunner = runGitCommand,
}: {
  readonly repoRoot: string;
  readonly wanted: string;
  readonly other: string;
  readonly commandRunner?: SnapshotCommandRunner | undefined;
}): Promise<readonly string[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-settle-'));
  const environment = { GIT_INDEX_FILE: path.join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' };
  const git = async (...args: string[]) =>
    (await commandRunner(repoRoot, args, { environment })).stdout;
  const paths = async (...args: string[]) => (await git(...args, '-z')).split('\0').filter(Boolean);

  async function filesUnlike(commit: string): Promise<ReadonlySet<string>> {
    await git('read-tree', commit);
    return new Set(await paths('ls-files', '--modified'));
  }

  /** Whether a file holds no more than the beginning of its content in a commit. */
  async function isCutOff(file: string, commit: string): Promise<boolean> {
    const present = await readFile(path.join(repoRoot, file), 'utf8');
    const whole = await git('cat-file', '--filters', `${commit}:${file}`);
    return whole.startsWith(present.replace(/\uFFFD+$/, ''));
  }

  try {
    const difference = ['diff-tree', '-r', '--name-only', wanted, other];
    const unwanted = new Set(await paths(...difference, '--diff-filter=A'));
    const missingInOther = new Set(await paths(...difference, '--diff-filter=D'));
    const unlikeOther = await filesUnlike(other);
    const unlikeWanted = await filesUnlike(wanted);

    async function isWorkOfGit(file: string): Promise<boolean> {
      if (!missingInOther.has(file)) {
        if (!unlikeOther.has(file) || (await isCutOff(file, other))) return true;
      }
      return !unwanted.has(file) && isCutOff(file, wanted);
    }

    const replaced: string[] = [];
    const savedMeanwhile: string[] = [];
    for (const file of await paths(...difference)) {
      const kind = await entryKind(path.join(repoRoot, file));
      const isSettled = unwanted.has(file) ? kind !== 'file' : !unlikeWanted.has(file);
      if (isSettled) continue;
      if (kind === 'none') replaced.push(file);
      else if (kind === 'folder' || !(await isWorkOfGit(file))) savedMeanwhile.push(file);
      else if (unwanted.has(file)) await rm(path.join(repoRoot, file));
      else replaced.push(file);
    }
    if (replaced.length > 0) {
      await withTextFile(replaced.join('\0'), (list) =>
        git('checkout', '--quiet', wanted, ...pathsFromFile(list)),
      );
    }
    return savedMeanwhile;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
