import path from 'node:path';
import { entryStatus } from '../repository/entry-types.js';
import { type Conflict, conflictOf, isMergeConflict } from './conflict.js';
import { addAll, allBut, pathsToLeaveOut } from './git-add-all.js';
import { type GitCommandRunner, runGitCommand } from './git-command.js';
import { mark, readPrivateFiles, runOnIndex, takeOutOfIndex } from './git-index.js';
import { mergeTrees } from './git-merge-tree.js';
import { pathsFromFile } from './git-text-file.js';

/** A worktree with all its uncommitted changes, recorded as a commit that no ref names. */
export interface ImmutableGitSnapshot {
  readonly baseCommit: string;
  readonly tree: string;
  /** Its only parent is `baseCommit`. */
  readonly snapshotCommit: string;
}

/** The same changes on top of the remote commit. */
export interface RebasedGitSnapshot {
  readonly ok: true;
  readonly conflict: false;
  readonly tree: string;
  readonly rebasedCommit: string;
}

interface GitSnapshotConflict extends Conflict {
  readonly ok: false;
  readonly conflict: true;
}

const SNAPSHOT_NAME = 'Corvane';
const SNAPSHOT_EMAIL = 'snapshot@corvane.invalid';

const SNAPSHOT_IDENTITY = {
  GIT_AUTHOR_NAME: SNAPSHOT_NAME,
  GIT_AUTHOR_EMAIL: SNAPSHOT_EMAIL,
  GIT_COMMITTER_NAME: SNAPSHOT_NAME,
  GIT_COMMITTER_EMAIL: SNAPSHOT_EMAIL,
};

export function parseGitOid(output: string, label = 'commit id'): string {
  const id = output.trim();
  if (/^[0-9a-f]{40,64}$/i.test(id)) return id;
  throw new Error(`Git returned an invalid ${label}: ${id || '<empty>'}`);
}

interface TreeOptions {
  readonly repoRoot: string;
  /** A private index file, so that the user's own stays as it is. */
  readonly indexPath: string;
  /** The user's changes: a submodule counts only when it is among them. */
  readonly changedFiles?: readonly string[];
  readonly commandRunner?: GitCommandRunner;
}

/** Writes the worktree's present content, without ignored files, as a Git tree. */
export async function createImmutableGitTree({
  repoRoot,
  indexPath,
  changedFiles = [],
  commandRunner = runGitCommand,
}: TreeOptions): Promise<string> {
  const index = { repoRoot, indexPath, run: commandRunner };
  const run = (...args: string[]) => runOnIndex(index, args);
  await run('read-tree', 'HEAD');
  const { skipped, takenOut } = await readPrivateFiles(repoRoot, commandRunner);
  await takeOutOfIndex(index, takenOut);
  // What is not checked out is not deleted.
  const absent = skipped.filter((file) => !entryStatus(path.join(repoRoot, file)));
  await mark(index, '--skip-worktree', absent);
  const leftOut = await pathsToLeaveOut(repoRoot, (cwd, args) =>
    commandRunner(cwd, args, { environment: { GIT_INDEX_FILE: indexPath } }),
  );
  const changed = new Set(changedFiles);
  const paths = allBut(leftOut.filter((file) => !changed.has(file)));
  await runOnIndex(index, [...addAll(repoRoot), ...pathsFromFile('-')], paths);
  return parseGitOid(await run('write-tree'), 'snapshot tree');
}

/** Records a tree as a commit of this program's own, whoever the user is. */
async function commitGitTree({
  repoRoot,
  tree,
  parent,
  message,
  label,
  commandRunner,
}: {
  readonly repoRoot: string;
  readonly tree: string;
  readonly parent: string;
  readonly message: string;
  /** Names the commit when Git answers something else. */
  readonly label: string;
  readonly commandRunner: GitCommandRunner;
}): Promise<string> {
  const args = ['commit-tree', tree, '-p', parent, '-m', message];
  const commit = await commandRunner(repoRoot, args, { environment: SNAPSHOT_IDENTITY });
  return parseGitOid(commit.stdout, label);
}

export async function createImmutableGitSnapshot({
  message = 'Corvane local workspace snapshot',
  ...options
}: TreeOptions & { readonly message?: string }): Promise<ImmutableGitSnapshot> {
  const { repoRoot, commandRunner = runGitCommand } = options;
  // The tree comes first: a HEAD that moves meanwhile then shows as another base commit.
  const tree = await createImmutableGitTree(options);
  const head = await commandRunner(repoRoot, ['rev-parse', '--verify', 'HEAD']);
  const baseCommit = parseGitOid(head.stdout, 'base commit');
  const snapshotCommit = await commitGitTree({
    repoRoot,
    tree,
    parent: baseCommit,
    message,
    label: 'snapshot commit',
    commandRunner,
  });
  return { baseCommit, tree, snapshotCommit };
}

/** Merges a snapshot with a remote commit as trees; neither worktree nor index takes part. */
export async function rebaseImmutableGitSnapshot({
  repoRoot,
  snapshotCommit,
  remoteCommit,
  message = 'Corvane local workspace snapshot on remote',
  commandRunner = runGitCommand,
}: {
  readonly repoRoot: string;
  readonly snapshotCommit: string;
  readonly remoteCommit: string;
  readonly message?: string;
  readonly commandRunner?: GitCommandRunner;
}): Promise<RebasedGitSnapshot | GitSnapshotConflict> {
  let merged: string;
  try {
    merged = await mergeTrees({ repoRoot, run: commandRunner }, remoteCommit, snapshotCommit);
  } catch (error) {
    if (isMergeConflict(error)) {
      return { ok: false, conflict: true, ...conflictOf(error) };
    }
    throw error;
  }
  const tree = parseGitOid(merged, 'merged tree');
  const rebasedCommit = await commitGitTree({
    repoRoot,
    tree,
    parent: remoteCommit,
    message,
    label: 'rebased snapshot commit',
    commandRunner,
  });
  return { ok: true, conflict: false, tree, rebasedCommit };
}
