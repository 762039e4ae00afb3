import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { commonGitFolder } from '../../repository/head-files.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { runnerAt } from '../git-step.js';
import { findMoves, readJournal } from './move-journal.js';

/** Keeps the user's changes while the files are in between; the move's journal names the ref before. */
export async function keepRecovery(
  repoRoot: string,
  ref: string,
  commit: string,
  gitRunner: GitRunner,
): Promise<void> {
  const message = ['-m', 'Corvane remote merge recovery'];
  const args = ['update-ref', ...message, ref, commit, ''];
  await runnerAt('create recovery ref', gitRunner)(repoRoot, args);
}

/** For changes that are in the files again; the branch holds `commit`. */
export async function dropRecovery(repoRoot: string, ref: string, commit: string): Promise<void> {
  const update = (...args: string[]) => runGitCommand(repoRoot, ['update-ref', ...args]);
  // A lock that a killed Git left keeps refs from being deleted, but not from keeping nothing more.
  await update('-d', ref).catch(() => update(ref, commit));
}

async function listRecoveryRefs(repoRoot: string, gitRunner: GitRunner): Promise<string[]> {
  const options = ['--format=%(refname)', '--no-merged=HEAD'];
  const args = ['for-each-ref', ...options, 'refs/corvane/recovery'];
  return (await gitRunner(repoRoot, args)).stdout.split('\n').filter(Boolean);
}

/** The refs of merges that are under way, in any worktree of the repository. */
async function recoveryRefsInUse(repoRoot: string): Promise<readonly string[]> {
  const commonFolder = commonGitFolder(repoRoot);
  const worktrees = path.join(commonFolder, 'worktrees');
  const linked = await readdir(worktrees).catch(() => []);
  const gitFolders = [commonFolder, ...linked.map((name) => path.join(worktrees, name))];
  const moves = await Promise.all(gitFolders.map(findMoves));
  const folders = moves.flatMap(({ underWay }) => underWay);
  const journals = await Promise.all(folders.map((folder) => readJournal({ path: folder })));
  return journals.flatMap((journal) => journal?.recoveryRef ?? []);
}

/** The refs that keep what a merge could neither finish nor take back. */
export async function abandonedRecoveryRefs(
  repoRoot: string,
  gitRunner: GitRunner,
): Promise<readonly string[]> {
  const refs = await listRecoveryRefs(repoRoot, gitRunner);
  if (refs.length === 0) return [];
  const inUse = await recoveryRefsInUse(repoRoot);
  // The merge of one that is gone by now may have ended before anybody asked for it.
  const remaining = await listRecoveryRefs(repoRoot, gitRunner);
  return refs.filter((ref) => remaining.includes(ref) && !inUse.includes(ref));
}
