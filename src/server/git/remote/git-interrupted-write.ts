import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { entryStatus } from '../../repository/entry-types.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { type ChangedFile, readDifference } from '../git-difference.js';
import type { SnapshotCommandRunner } from '../git-immutable-snapshot.js';
import { pathsFromFile, withTextFile } from '../git-text-file.js';

/** Git was to bring the worktree from one commit to another. */
interface CommitWrite {
  readonly repoRoot: string;
  readonly wanted: string;
  readonly other: string;
  readonly commandRunner?: SnapshotCommandRunner | undefined;
}

/**
 * The removed files that are still there: Git only warns when it cannot remove one, and the next
 * sync would publish it again.
 */
export function leftoverFiles(
  repoRoot: string,
  difference: readonly ChangedFile[],
): ReadonlySet<string> {
  const statusIn = (file: string) => entryStatus(path.join(repoRoot, file));
  const remaining = difference.filter(({ change }) => change !== 'removed');
  const names = new Map(remaining.map((file) => [file.path.toLowerCase(), file.path]));
  const leftovers = new Set<string>();
  for (const { path: file, change } of difference) {
    const found = change === 'removed' ? statusIn(file) : null;
    if (!found || found.isDirectory()) continue;
    // Where letter case does not count, the old name of a renamed file still finds it.
    const renamed = names.get(file.toLowerCase());
    const isRenamed = renamed !== undefined && statusIn(renamed)?.ino === found.ino;
    if (!isRenamed) leftovers.add(file);
  }
  return leftovers;
}

/** Runs Git with an index of its own, so that the user's stays as it is. */
async function withPrivateIndex<Result>(
  { commandRunner = runGitCommand }: CommitWrite,
  use: (git: GitRunner) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-settle-'));
  const environment = { GIT_INDEX_FILE: path.join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' };
  try {
    return await use((cwd, args) => commandRunner(cwd, args, { environment }));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function filesUnlike(
  repoRoot: string,
  commit: string,
  git: GitRunner,
): Promise<ReadonlySet<string>> {
  await git(repoRoot, ['read-tree', commit]);
  return new Set((await git(repoRoot, ['ls-files', '--modified', '-z'])).stdout.split('\0'));
}

/** The changed files that are not on disk as the wanted commit has them. */
async function unsettledFiles(
  { repoRoot, wanted, other }: CommitWrite,
  git: GitRunner,
): Promise<ChangedFile[]> {
  const difference = await readDifference(repoRoot, other, wanted, git);
  const leftovers = leftoverFiles(repoRoot, difference);
  const unlikeWanted = await filesUnlike(repoRoot, wanted, git);
  return difference.filter((file) =>
    (file.change === 'removed' ? leftovers : unlikeWanted).has(file.path),
  );
}

/** Whether the worktree has everything that the wanted commit was to change. */
export async function isWritten(write: CommitWrite): Promise<boolean> {
  return withPrivateIndex(write, async (git) => (await unsettledFiles(write, git)).length === 0);
}

/**
 * Git changes files one by one, and a full disk or a locked folder stops it halfway: some files are
 * then missing, cut off or those of the other commit. This brings all of them to one of the two
 * commits, and rejects when it cannot. Answers the files that somebody else saved meanwhile; they
 * stay as they are.
 */
export async function settleInterruptedWrite(write: CommitWrite): Promise<readonly string[]> {
  const { repoRoot, wanted, other } = write;
  return withPrivateIndex(write, async (git) => {
    const unlikeOther = await filesUnlike(repoRoot, other, git);

    /** Whether a file holds no more than the beginning of its content in a commit. */
    async function isCutOff(file: string, commit: string): Promise<boolean> {
      const present = await readFile(path.join(repoRoot, file), 'utf8');
      const { stdout } = await git(repoRoot, ['cat-file', '--filters', `${commit}:${file}`]);
      return stdout.startsWith(present.replace(/\uFFFD+$/, ''));
    }

    async function isWorkOfGit({ path: file, change }: ChangedFile): Promise<boolean> {
      if (change !== 'added') {
        if (!unlikeOther.has(file) || (await isCutOff(file, other))) return true;
      }
      return change !== 'removed' && isCutOff(file, wanted);
    }

    const replaced: string[] = [];
    const savedMeanwhile: string[] = [];
    for (const file of await unsettledFiles(write, git)) {
      const found = entryStatus(path.join(repoRoot, file.path));
      if (!found) replaced.push(file.path);
      else if (found.isDirectory() || !(await isWorkOfGit(file))) savedMeanwhile.push(file.path);
      else if (file.change === 'removed') await rm(path.join(repoRoot, file.path));
      else replaced.push(file.path);
    }
    if (replaced.length > 0) {
      await withTextFile(replaced.join('\0'), (list) =>
        git(repoRoot, ['checkout', '--quiet', wanted, ...pathsFromFile(list)]),
      );
    }
    return savedMeanwhile;
  });
}
