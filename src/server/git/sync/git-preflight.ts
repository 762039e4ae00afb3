import path from 'node:path';
import type { RepositoryInfo } from '../../../types/repository.js';
import { isExternalCommandExit } from '../../external-command.js';
import { entryStatus } from '../../repository/entry-types.js';
import type { GitRunner } from '../git-command.js';
import { failedAt, refusal, runStep } from '../git-step.js';
import {
  type GitSyncMessageKey,
  gitSyncTranslator,
  type MessageLanguage,
} from './git-sync-messages.js';

/** What a check needs: where to look, and the language of its messages. */
interface GitCheckContext extends MessageLanguage {
  readonly repo: Pick<RepositoryInfo, 'root'>;
}

export type PathTest = (filePath: string) => Promise<boolean>;

/** The refs that Git keeps while an operation waits for the user. */
const IN_PROGRESS_GIT_REFS = new Map([
  ['MERGE_HEAD', 'merge'],
  ['CHERRY_PICK_HEAD', 'cherry-pick'],
  ['REVERT_HEAD', 'revert'],
]);

const REBASE_STATE_PATHS = ['rebase-merge', 'rebase-apply'];

async function hasConflicts(context: GitCheckContext, gitRunner: GitRunner): Promise<boolean> {
  const args = ['ls-files', '--unmerged', '-z'];
  return (await runStep(context, 'preflight', gitRunner, args)).stdout !== '';
}

async function operationsByRef(context: GitCheckContext, gitRunner: GitRunner): Promise<string[]> {
  const ask = async (...refs: string[]) => {
    const args = ['rev-list', '--no-walk', '--ignore-missing', ...refs, '--'];
    return (await runStep(context, 'preflight', gitRunner, args)).stdout !== '';
  };
  // One question is enough as long as nothing waits.
  if (!(await ask(...IN_PROGRESS_GIT_REFS.keys()))) return [];
  const operations: string[] = [];
  for (const [ref, operation] of IN_PROGRESS_GIT_REFS) {
    if (await ask(ref)) operations.push(operation);
  }
  return operations;
}

async function isRebasing(
  context: GitCheckContext,
  gitRunner: GitRunner,
  pathExists: PathTest,
): Promise<boolean> {
  const args = ['rev-parse', ...REBASE_STATE_PATHS.flatMap((name) => ['--git-path', name])];
  const folders = (await runStep(context, 'preflight', gitRunner, args)).stdout.split(/\r?\n/);
  try {
    for (const folder of folders.filter(Boolean)) {
      if (await pathExists(path.resolve(context.repo.root, folder))) return true;
    }
    return false;
  } catch (error) {
    throw failedAt('preflight', error);
  }
}

/** What waits for the user: conflicts, and operations by their names. */
interface UnfinishedWork {
  readonly conflicts: boolean;
  readonly operations: readonly string[];
}

async function readUnfinishedWork(
  context: GitCheckContext,
  gitRunner: GitRunner,
  operationPathExists: PathTest = async (place) => entryStatus(place) !== null,
): Promise<UnfinishedWork> {
  const [conflicts, operations, rebasing] = await Promise.all([
    hasConflicts(context, gitRunner),
    operationsByRef(context, gitRunner),
    isRebasing(context, gitRunner, operationPathExists),
  ]);
  return { conflicts, operations: rebasing ? [...operations, 'rebase'] : operations };
}

function assertNothingUnfinished(
  { conflicts, operations }: UnfinishedWork,
  context: GitCheckContext,
): void {
  const translate = gitSyncTranslator(context);
  if (conflicts) throw refusal('preflight', translate('error.unresolvedConflicts'));
  if (operations.length > 0) {
    const message = translate('error.operationInProgress', { operations: operations.join(' / ') });
    throw refusal('preflight', message);
  }
}

/** Rejects while conflicts or an unfinished operation wait for the user. */
export async function assertNoGitOperationInProgress(
  context: GitCheckContext,
  gitRunner: GitRunner,
  operationPathExists?: PathTest,
): Promise<void> {
  const work = await readUnfinishedWork(context, gitRunner, operationPathExists);
  assertNothingUnfinished(work, context);
}

/** The settings that a sync cannot do without, by their keys; unset ones are missing. */
async function readSettings(
  context: GitCheckContext,
  gitRunner: GitRunner,
): Promise<ReadonlyMap<string, string>> {
  const pattern = String.raw`^(user\.(name|email)|remote\.origin\.url)$`;
  try {
    const args = ['config', '-z', '--get-regexp', pattern];
    const entries = (await gitRunner(context.repo.root, args)).stdout.split('\0');
    return new Map(
      entries.map((entry) => {
        const [key = '', ...value] = entry.split('\n');
        return [key, value.join('\n').trim()];
      }),
    );
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return new Map();
    throw failedAt('preflight', error);
  }
}

interface GitIdentity {
  readonly name: string;
  readonly email: string;
  readonly origin: string;
}

/** What must hold before anything is committed or published. */
export async function preflightGitSync(
  context: GitCheckContext,
  gitRunner: GitRunner,
  operationPathExists?: PathTest,
): Promise<GitIdentity> {
  const translate = gitSyncTranslator(context);
  const [settings, work] = await Promise.all([
    readSettings(context, gitRunner),
    readUnfinishedWork(context, gitRunner, operationPathExists),
  ]);
  const required = (key: string, messageKey: GitSyncMessageKey) => {
    const value = settings.get(key);
    if (value) return value;
    // Told like a command that failed, with output and message.
    const message = translate(messageKey);
    throw failedAt('preflight', Object.assign(new Error(message), { stderr: message }));
  };
  const identity = {
    name: required('user.name', 'error.gitNameMissing'),
    email: required('user.email', 'error.gitEmailMissing'),
    origin: required('remote.origin.url', 'error.originMissing'),
  };
  assertNothingUnfinished(work, context);
  return identity;
}
