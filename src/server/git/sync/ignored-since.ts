import { statSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isExternalCommandExit } from '../../external-command.js';
import { worktreeGitFolder } from '../../repository/head-files.js';
import { queueGitOperation } from '../../write-queue.js';
import { isReadable } from '../git-add-all.js';
import { runOnIndex, takeOutOfIndex } from '../git-index.js';
import { foldersOf } from '../hidden-files.js';
import { readCommittedFile } from '../object-reader.js';
import { withTemporaryFolder } from '../temporary-folder.js';
import type { WorktreeCapture } from './git-sync-guard.js';
import type { PublicationRun } from './git-sync-run.js';
import { lastKeptCommit } from './waiting-commits.js';

type Worktree = Pick<WorktreeCapture, 'head' | 'changes'>;

/** The new files of syncs that wait here, without those that are gone or that somebody has just added. */
async function newFiles(
  run: PublicationRun,
  { head, changes }: Worktree,
): Promise<readonly string[]> {
  const base = head && (await lastKeptCommit(run, head));
  if (base === head) return [];
  const options = ['--cached', '--no-renames', '--diff-filter=A', '--name-only', '-z'];
  const listing = base === '' ? ['ls-files', '-z'] : ['diff-index', ...options, base, '--'];
  const files = (await run.gitRunner(run.repo.root, listing)).stdout.split('\0').filter(Boolean);
  const others = changes.filter(({ status }) => status === 'added' || status === 'deleted');
  const left = new Set(others.map((change) => change.path));
  return files.filter((file) => !left.has(file) && isReadable(file));
}

/**
 * Those of the files that a folder's rules ignore, each with its rule. No commit has the rules for this
 * computer alone: they count when they were saved before that time.
 */
async function ignoredFiles(
  { repo: { root }, commandRunner }: PublicationRun,
  files: readonly string[],
  folder = root,
  savedBeforeMs = Infinity,
): Promise<ReadonlyMap<string, string>> {
  const args = ['check-ignore', '--no-index', '--verbose', '-z', '--stdin'];
  // It takes no other mark for a literal path.
  const input = files.map((file) => `./${file}\0`).join('');
  const environment = { GIT_WORK_TREE: folder };
  const ignored = new Map<string, string>();
  try {
    const { stdout } = await commandRunner(root, args, { environment, input });
    const answers = stdout.matchAll(/([^\0]*)\0\d+\0([^\0]*)\0\.\/([^\0]*)\0/g);
    for (const [, source = '', rule = '', file = ''] of answers) {
      const isThere = !path.isAbsolute(source) || statSync(source).mtimeMs < savedBeforeMs;
      if (isThere && !rule.startsWith('!'))
        ignored.set(file, `${path.resolve(root, source)}: ${rule}`);
    }
  } catch (error) {
    if (!isExternalCommandExit(error, 1)) throw error;
  }
  return ignored;
}

/** The same with the rules that a commit or tree holds. */
function ignoredIn(
  run: PublicationRun,
  version: string,
  files: readonly string[],
  savedBeforeMs?: number,
): Promise<ReadonlyMap<string, string>> {
  return withTemporaryFolder(async (folder) => {
    for (const place of new Set(['', ...files.flatMap(foldersOf)])) {
      await mkdir(path.join(folder, place), { recursive: true });
      const rules = await readCommittedFile(run.repo.root, version, `${place}.gitignore`);
      await writeFile(path.join(folder, place, '.gitignore'), rules ?? '');
    }
    return ignoredFiles(run, files, folder, savedBeforeMs);
  });
}

/** The same with the rules as they were when the branch got its last commit. */
async function ignoredBefore(
  run: PublicationRun,
  head: string,
  files: readonly string[],
): Promise<ReadonlyMap<string, string>> {
  const time = ['log', '-1', '--no-show-signature', '--format=%ct', head, '--'];
  const seconds = Number((await run.gitRunner(run.repo.root, time)).stdout);
  return ignoredIn(run, head, files, seconds * 1000);
}

/**
 * What was merged with the remote's commits, without documents that its rules have made private meanwhile:
 * somebody took them out of the repository, or they are new here in such a place.
 */
export async function withoutPrivate(
  run: PublicationRun,
  tree: string,
  ours: string,
  remoteCommit: string,
): Promise<string> {
  const { root } = run.repo;
  const deleted = async (...versions: readonly string[]) => {
    const options = ['--no-renames', '--diff-filter=D', '--name-only', '-z'];
    const { stdout } = await run.gitRunner(root, ['diff', ...options, ...versions, '--']);
    return stdout.split('\0').filter((file) => file !== '' && isReadable(file));
  };
  const missing = await deleted(tree, remoteCommit);
  if (missing.length === 0) return tree;
  // Rules for this computer alone make nothing private for others.
  const ignored = [...(await ignoredIn(run, tree, missing, 0)).keys()];
  if (ignored.length === 0) return tree;
  const deletedThere = new Set(await deleted(`${ours}...${remoteCommit}`));
  // Somebody may have added a file on purpose that was ignored before.
  const before = await ignoredIn(run, ours, ignored, 0);
  const files = ignored.filter((file) => deletedThere.has(file) || !before.has(file));
  return withTemporaryFolder(async (folder) => {
    const index = { repoRoot: root, indexPath: path.join(folder, 'index'), run: run.commandRunner };
    await runOnIndex(index, ['read-tree', tree]);
    await takeOutOfIndex(index, files);
    return (await runOnIndex(index, ['write-tree'])).trim();
  });
}

/**
 * Takes new files out of the index that earlier syncs committed and new rules ignore: so they are left out
 * like deleted ones, and stay on disk. Somebody may have added a file on purpose that was ignored before.
 * Answers what was taken out.
 */
export async function takeIgnoredOut(
  run: PublicationRun,
  worktree: Worktree,
): Promise<readonly string[]> {
  const ignored = await ignoredFiles(run, await newFiles(run, worktree));
  if (ignored.size === 0) return [];
  const before = await ignoredBefore(run, worktree.head, [...ignored.keys()]);
  const files = [...ignored.keys()].filter((file) => ignored.get(file) !== before.get(file));
  const { root } = run.repo;
  const indexPath = path.join(worktreeGitFolder(root), 'index');
  await queueGitOperation(root, () =>
    takeOutOfIndex({ repoRoot: root, indexPath, run: run.commandRunner }, files),
  );
  return files;
}
