import type {
  RemoteSyncCheck,
  RemoteSyncCheckFailure,
  RemoteSyncStatus,
} from '../../../types/git.js';
import type { RepositoryInfo } from '../../../types/repository.js';
import { externalCommandOutput } from '../../external-command.js';
import {
  type CommitCounts,
  compareWithRemote,
  fetchBranch,
  readCurrentHead,
  remoteBranchRef,
} from '../git-branch.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { commandErrorText } from '../git-error-text.js';
import { parseGitOid } from '../git-immutable-snapshot.js';
import { readRepositoryChanges } from '../git-status.js';
import { failedAt, type GitStep, runnerAt, runStep, stepOf } from '../git-step.js';
import type { MessageLanguage } from '../sync/git-sync-messages.js';
import { countWaitingCommits } from '../sync/waiting-commits.js';
import { type RemoteSyncTranslator, remoteSyncTranslator } from './git-remote-messages.js';

export interface RemoteSyncOptions extends MessageLanguage {
  readonly repo: RepositoryInfo;
  /** False compares with the remote as the last fetch left it. */
  readonly refresh?: boolean;
  readonly gitRunner?: GitRunner | undefined;
  readonly now?: () => Date;
}

async function requireOrigin(
  repo: RepositoryInfo,
  gitRunner: GitRunner,
  translate: RemoteSyncTranslator,
): Promise<void> {
  const missing = (cause?: unknown) =>
    failedAt('check origin', new Error(translate('error.noOrigin'), { cause }));
  let address: string;
  try {
    address = (await gitRunner(repo.root, ['remote', 'get-url', 'origin'])).stdout;
  } catch (error) {
    const isUnknown = /no such remote/i.test(externalCommandOutput(error));
    throw isUnknown ? missing(error) : failedAt('check origin', error);
  }
  if (address.trim() === '') throw missing();
}

function remoteSyncState({ ahead, behind }: CommitCounts): RemoteSyncCheck['state'] {
  if (ahead > 0) return behind > 0 ? 'diverged' : 'local_ahead';
  return behind > 0 ? 'remote_ahead' : 'current';
}

function reportsMissingBranch(error: unknown): boolean {
  const output = externalCommandOutput(error);
  return (
    /couldn't find remote ref|remote ref does not exist|unknown revision/i.test(output) ||
    (stepOf(error) === 'read remote' && /needed a single revision/i.test(output))
  );
}

/** Compares the current branch with its counterpart on the remote; never rejects. */
export async function inspectRemoteSync({
  repo,
  refresh = true,
  locale,
  language,
  gitRunner = runGitCommand,
  now = () => new Date(),
}: RemoteSyncOptions): Promise<RemoteSyncStatus> {
  const translate = remoteSyncTranslator({ locale, language });
  const { id, branch } = repo;
  const checkedAt = now().toISOString();
  const unavailable = (code: RemoteSyncCheckFailure['code'], error: string, ahead = 0) =>
    ({
      ok: false,
      repo: id,
      branch,
      checkedAt,
      code,
      state: 'unavailable',
      error: error.trim(),
      ahead,
      behind: 0,
      incomingFiles: [],
      incomingCount: 0,
    }) as const;
  if (branch === '' || repo.detached) {
    return unavailable('no_branch', translate('error.noBranch'));
  }

  const remoteRef = remoteBranchRef(branch);
  const run = async (step: GitStep, args: readonly string[]) =>
    (await runStep({ repo }, step, gitRunner, args)).stdout;
  try {
    await requireOrigin(repo, gitRunner, translate);
    if (refresh) await fetchBranch(repo, branch, runnerAt('fetch', gitRunner));
    const head = await readCurrentHead(repo, gitRunner);
    const remote = await run('read remote', ['rev-parse', '--verify', remoteRef]);
    const remoteCommit = parseGitOid(remote, 'remote commit');
    // A branch without commits lacks all that the remote one has.
    const counts =
      head === ''
        ? {
            ahead: 0,
            behind: Number(await run('compare remote', ['rev-list', '--count', remoteRef])),
          }
        : await compareWithRemote(repo, gitRunner);
    const changes = await readRepositoryChanges(repo.root, runnerAt('status', gitRunner));
    // Both names of a renamed file: the one that disappears may be open.
    const difference =
      head === ''
        ? ['ls-tree', '-r', '--name-only', '-z', remoteRef]
        : ['diff', '--name-only', '--no-renames', '-z', 'HEAD', remoteRef, '--'];
    const incoming = counts.behind > 0 ? await run('list remote changes', difference) : '';
    const incomingFiles = incoming.split('\0').filter(Boolean);
    return {
      ok: true,
      repo: id,
      branch,
      checkedAt,
      head,
      remoteCommit,
      remoteRef,
      ...counts,
      state: remoteSyncState(counts),
      localChangeCount: changes.length,
      incomingFiles,
      incomingCount: incomingFiles.length,
    };
  } catch (error) {
    if (reportsMissingBranch(error)) {
      const missing = translate('error.remoteBranchMissing', { branch });
      // What a new branch holds is as unpublished as anything else.
      const ahead = await countWaitingCommits({ repo, gitRunner }).catch(() => 0);
      return unavailable('no_remote_branch', missing, ahead);
    }
    return unavailable('check_failed', commandErrorText(error, { locale: translate.locale }));
  }
}
