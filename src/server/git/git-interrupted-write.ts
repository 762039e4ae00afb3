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
 * then missing, cut off or already new. This takes back what Git did and rejects when it cannot.
 * Answers the files that somebody else saved meanwhile; they stay as they are.
 */
export async function undoInterruptedWrite({
  repoRoot,
  before,
  after,
  commandRunner = runGitCommand,
}: {
  readonly repoRoot: string;
  /** The commit whose content the files had. */
  readonly before: string;
  /** The commit whose content Git was writing. */
  readonly after: string;
  readonly commandRunner?: SnapshotCommandRunner | undefined;
}): Promise<readonly string[]> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-undo-'));
  const environment = { GIT_INDEX_FILE: path.join(folder, 'index'), GIT_LITERAL_PATHSPECS: '1' };
  const git = async (...args: string[]) =>
    (await commandRunner(repoRoot, args, { environment })).stdout;
  const paths = async (...args: string[]) => (await git(...args, '-z')).split('\0').filter(Boolean);
  const difference = ['diff-tree', '-r', '--name-only', before, after];

  async function pathsUnlike(commit: string): Promise<ReadonlySet<string>> {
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
    const created = new Set(await paths(...difference, '--diff-filter=A'));
    const deleted = new Set(await paths(...difference, '--diff-filter=D'));
    const touched = await paths(...difference);

    async function filesNotAsBefore(): Promise<string[]> {
      const unlikeBefore = await pathsUnlike(before);
      const files: string[] = [];
      for (const file of touched) {
        const isLeft = created.has(file)
          ? (await entryKind(path.join(repoRoot, file))) === 'file'
          : unlikeBefore.has(file);
        if (isLeft) files.push(file);
      }
      return files;
    }

    const unlikeAfter = await pathsUnlike(after);
    async function isWorkOfGit(file: string): Promise<boolean> {
      const kind = await entryKind(path.join(repoRoot, file));
      if (kind !== 'file') return kind === 'none';
      if (deleted.has(file)) return isCutOff(file, before);
      if (!unlikeAfter.has(file) || (await isCutOff(file, after))) return true;
      return !created.has(file) && isCutOff(file, before);
    }

    const replaced: string[] = [];
    const savedMeanwhile: string[] = [];
    for (const file of await filesNotAsBefore()) {
      if (!(await isWorkOfGit(file))) savedMeanwhile.push(file);
      else if (created.has(file)) await rm(path.join(repoRoot, file));
      else replaced.push(file);
    }
    if (replaced.length > 0) {
      await withTextFile(replaced.join('\0'), (list) =>
        git('checkout', '--quiet', before, ...pathsFromFile(list)),
      );
    }
    return savedMeanwhile;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
