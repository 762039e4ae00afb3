import { worktreeGitFolder } from '../../repository/head-files.js';
import { queueWrite } from '../../write-queue.js';
import { branchCommit } from '../git-branch.js';
import { takeBack } from './file-moves.js';
import { findIndexLock } from './index-lock.js';
import { keepLateWords } from './late-words.js';
import { findMoves, openMoveFolder, readJournal, removeMoveFolder } from './move-journal.js';
import { dropRecovery } from './recovery-ref.js';

async function settleMove(repoRoot: string, gitFolder: string, folder: string): Promise<void> {
  const moveFolder = openMoveFolder(repoRoot, folder);
  const lock = await findIndexLock(gitFolder, folder);
  const journal = await readJournal(moveFolder);
  const commit = journal && (await branchCommit({ root: repoRoot }, journal.branch));
  if (journal) {
    const moves = { repoRoot, folder: moveFolder.files, entries: journal.entries };
    if (commit === journal.from) await takeBack(moves);
    await keepLateWords(moves, journal.recoveryRef || journal.from);
  }
  // The branch moves last: from then on only the index is missing.
  if (journal && commit === journal.to) await lock?.install();
  else await lock?.release();
  // Otherwise somebody went on from the state in between, and may miss something.
  const isSettled = commit === journal?.from || commit === journal?.to;
  if (journal?.recoveryRef && isSettled) {
    await dropRecovery(repoRoot, journal.recoveryRef, journal.from);
  }
  await removeMoveFolder(repoRoot, folder);
}

/**
 * Finishes or takes back what a killed process left half moved; what was saved since stays. Never
 * rejects: what cannot be put back now is kept for the next time.
 */
export async function settleInterruptedMoves(repoRoot: string): Promise<void> {
  const gitFolder = worktreeGitFolder(repoRoot);
  for (const folder of (await findMoves(gitFolder)).abandoned) {
    await queueWrite(repoRoot, () => settleMove(repoRoot, gitFolder, folder)).catch(
      () => undefined,
    );
  }
}
