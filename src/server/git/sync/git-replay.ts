import { readCheckout, remoteBranchRef } from '../git-branch.js';
import { mergeTrees } from '../git-merge-tree.js';
import { failedAt } from '../git-step.js';
import { withTextFile } from '../git-text-file.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import { UTF8_MESSAGES } from './git-commit-message.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import { assertHeadUnmoved, headChanged, savedMeanwhile, type SyncRun } from './git-sync-run.js';
import { REPLAYED_LOG_ENTRY } from './waiting-commits.js';

type Git = (...args: readonly string[]) => Promise<string>;

function replayFailure(run: SyncRun, error: unknown, isRestored: boolean): unknown {
  const key = isRestored ? 'error.rebaseAbortSucceeded' : 'error.rebaseAbortFailed';
  return failedAt('rebase remote', error, { corvaneRecovery: gitSyncTranslator(run)(key) });
}

async function mergeWith(run: SyncRun, remoteCommit: string, head: string): Promise<string> {
  try {
    const repository = { repoRoot: run.repo.root, run: run.commandRunner };
    return await mergeTrees(repository, remoteCommit, head);
  } catch (error) {
    throw replayFailure(run, error, true);
  }
}

/** All that the remote lacks as one commit on top of it; only objects are written. */
async function commitOnto(git: Git, onto: string, head: string, tree: string): Promise<string> {
  if (tree === (await git('rev-parse', `${onto}^{tree}`))) return onto;

  const format = ['-z', '--reverse', '--no-show-signature', '--format=%B'];
  const messages = await git(...UTF8_MESSAGES, 'log', ...format, `${onto}..${head}`);
  // Most syncs of one document say the same.
  const message = [...new Set(messages.split('\0').map((text) => text.trim()))].join('\n\n');
  const sign = await git('config', '--type=bool', '--default=false', '--get', 'commit.gpgSign');
  return withTextFile(`${message}\n`, (file) => {
    const options = ['-p', onto, '-F', file, ...(sign === 'true' ? ['-S'] : [])];
    return git(...UTF8_MESSAGES, 'commit-tree', tree, ...options);
  });
}

async function moveOnto(run: SyncRun, from: string, to: string): Promise<void> {
  const { repo, gitRunner, commandRunner } = run;
  const move = await moveWorktree({
    repoRoot: repo.root,
    branch: repo.branch,
    from,
    to,
    reason: REPLAYED_LOG_ENTRY,
    hook: ['post-checkout', '--', from, to, '1'],
    gitRunner,
    commandRunner,
  });
  if (move.ok) {
    run.movedFiles = move.movedFiles;
    return;
  }
  const { error, undone } = move;
  const changed = error instanceof ChangedMeanwhileError ? error.what : null;
  if (changed === 'branch') throw headChanged(run, (await readCheckout(repo, gitRunner)).branch);
  if (changed === 'file' && undone) throw savedMeanwhile(run);
  throw replayFailure(run, error, undone);
}

/**
 * Moves the branch onto the remote one, with what only syncs committed; answers the new head. That
 * becomes one commit: what its writer has taken back since is neither published nor in the way. Unlike
 * Git's rebase, whose abort resets what was saved meanwhile, this moves either everything or nothing.
 */
export async function replayOnRemote(run: SyncRun, head: string): Promise<string> {
  const { branch, root } = run.repo;
  const git: Git = async (...args) => {
    try {
      return (await run.gitRunner(root, args)).stdout.trim();
    } catch (error) {
      throw replayFailure(run, error, true);
    }
  };
  const remoteCommit = await git('rev-parse', remoteBranchRef(branch));
  if ((await git('rev-parse', `${head}^@`)) === remoteCommit) return head;
  const isBehind = (await git('rev-list', '--count', `${head}..${remoteCommit}`)) !== '0';
  const tree = isBehind
    ? await mergeWith(run, remoteCommit, head)
    : await git('rev-parse', `${head}^{tree}`);
  const newHead = await commitOnto(git, remoteCommit, head, tree);
  await assertHeadUnmoved(run, head);
  if (isBehind) {
    await moveOnto(run, head, newHead);
  } else {
    // The files are the same, and the index keeps what somebody staged.
    await git('update-ref', '-m', REPLAYED_LOG_ENTRY, `refs/heads/${branch}`, newHead, head);
  }
  return newHead;
}
