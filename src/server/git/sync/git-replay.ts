import { readCheckout } from '../git-branch.js';
import { mergeTrees } from '../git-merge-tree.js';
import { failedAt, type GitStep } from '../git-step.js';
import { withTextFile } from '../git-text-file.js';
import { ChangedMeanwhileError } from '../move/changed-meanwhile.js';
import { moveWorktree } from '../move/worktree-move.js';
import { UTF8_MESSAGES, withFiles } from './git-commit-message.js';
import { hasMirrors, type RemotePosition } from './git-publication.js';
import { gitSyncTranslator } from './git-sync-messages.js';
import {
  assertHeadUnmoved,
  headChanged,
  type PublicationRun,
  savedMeanwhile,
} from './git-sync-run.js';
import { withoutPrivate } from './ignored-since.js';
import {
  EMPTIED_LOG_ENTRY,
  findLateArrival,
  lastKeptCommit,
  REPLAYED_LOG_ENTRY,
} from './waiting-commits.js';

type Git = (...args: readonly string[]) => Promise<string>;

function replayFailure(
  run: PublicationRun,
  error: unknown,
  isRestored: boolean,
  step: GitStep = 'rebase remote',
): unknown {
  const key = isRestored ? 'error.rebaseAbortSucceeded' : 'error.rebaseAbortFailed';
  return failedAt(step, error, { corvaneRecovery: gitSyncTranslator(run)(key) });
}

/** The files of both, and those of them that go out; only objects are written. */
async function mergeWith(
  run: PublicationRun,
  git: Git,
  remoteCommit: string,
  head: string,
): Promise<{ readonly files: string; readonly published: string }> {
  let ours = head;
  const arrived = await findLateArrival(run, head, remoteCommit);
  if (arrived !== '') {
    // Without it as a parent, the writer's own words would seem to be somebody else's.
    const parents = ['-p', head, '-p', arrived];
    ours = await git('commit-tree', `${head}^{tree}`, ...parents, '-m', 'Corvane replay');
  }
  const repository = { repoRoot: run.repo.root, run: run.commandRunner };
  try {
    const files = await mergeTrees(repository, remoteCommit, ours);
    return { files, published: await withoutPrivate(run, files, ours, remoteCommit) };
  } catch (error) {
    throw replayFailure(run, error, true);
  }
}

/** All that follows `base` as one commit, which holds `tree`; only objects are written. */
async function commitOnto(
  run: PublicationRun,
  git: Git,
  base: string,
  head: string,
  tree: string,
): Promise<string> {
  if (base !== '' && tree === (await git('rev-parse', `${base}^{tree}`))) return base;

  const listing =
    base === ''
      ? ['ls-tree', '-r', '--name-only', '-z', tree]
      : ['diff-tree', '-r', '--find-renames', '--name-only', '-z', base, tree];
  const files = (await git(...listing)).split('\0').filter(Boolean);
  const format = ['-z', '--reverse', '--no-show-signature', '--format=%B'];
  const range = base === '' ? [head] : [head, '--not', base];
  const messages = await git(...UTF8_MESSAGES, 'log', ...format, ...range, '--');
  // Most syncs say the same.
  const texts = new Set(messages.split('\0').map((text) => withFiles(text.trim(), files)));
  const sign = await git('config', '--type=bool', '--default=false', '--get', 'commit.gpgSign');
  const options = [...(base === '' ? [] : ['-p', base]), ...(sign === 'true' ? ['-S'] : [])];
  return withTextFile(`${[...texts].join('\n\n')}\n`, (file) =>
    git(...UTF8_MESSAGES, 'commit-tree', tree, '-F', file, ...options),
  ).catch((error: unknown) => {
    throw replayFailure(run, error, true, 'commit');
  });
}

async function moveOnto(
  run: PublicationRun,
  from: string,
  to: string,
  reason: string,
  files: string,
): Promise<void> {
  const { repo, gitRunner, commandRunner } = run;
  const move = await moveWorktree({
    repoRoot: repo.root,
    branch: repo.branch,
    from,
    to,
    files: { from, to: files },
    reason,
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
 * Puts what only syncs committed, as one commit, on top of what goes out as it is: the remote's new
 * commits, or those that somebody made here. Answers the new head. So nothing is published, nor in the
 * way, that its writer has taken back since. Unlike Git's rebase, whose abort resets what was saved
 * meanwhile, this moves either everything or nothing.
 */
export async function replaySyncs(
  run: PublicationRun,
  head: string,
  remote: RemotePosition | null,
): Promise<string> {
  const { branch, root } = run.repo;
  const git: Git = async (...args) => {
    try {
      return (await run.gitRunner(root, args)).stdout.trim();
    } catch (error) {
      throw replayFailure(run, error, true);
    }
  };
  const isBehind = remote !== null && remote.behind > 0;
  if (!isBehind && (await hasMirrors(run, run.gitRunner))) return head;
  const base = isBehind ? remote.commit : await lastKeptCommit(run, head);
  if (base === head || base === (await git('rev-parse', `${head}^@`))) return head;

  const merged = isBehind ? await mergeWith(run, git, base, head) : null;
  const tree = merged?.published ?? (await git('rev-parse', `${head}^{tree}`));
  const newHead = await commitOnto(run, git, base, head, tree);
  const reason = newHead === base ? EMPTIED_LOG_ENTRY : REPLAYED_LOG_ENTRY;
  await assertHeadUnmoved(run, head);
  if (merged) {
    await moveOnto(run, head, newHead, reason, merged.files);
  } else {
    // The files are the same, and the index keeps what somebody staged.
    await git('update-ref', '-m', reason, `refs/heads/${branch}`, newHead, head);
  }
  return newHead;
}
