import { access } from 'node:fs/promises';
import path from 'node:path';
import type { RepositoryInfo } from '../../types/repository.js';
import { externalCommandOutput, isExternalCommandExit } from '../external-command.js';
import { isMissingEntry } from '../repository/paths.js';
import type { GitRunner } from './git-command.js';
import { failedAt, refusal, runStep } from './git-step.js';
import { gitSyncTranslator, type MessageLanguage } from './git-sync-messages.js';

/** What a check needs: where to look, and the language of its messages. */
export interface GitCheckContext extends MessageLanguage {
  readonly repo: Pick<RepositoryInfo, 'root'>;
}

export type PathTest = (filePath: string) => Promise<boolean>;

/** The refs that Git keeps while an operation waits for the user. */
export const IN_PROGRESS_GIT_REFS = [
  ['MERGE_HEAD', 'merge'],
  ['CHERRY_PICK_HEAD', 'cherry-pick'],
  ['REVERT_HEAD', 'revert'],
] as const;

export const REBASE_STATE_PATHS = ['rebase-merge', 'rebase-apply'] as const;

export async function gitOperationPathExists(filePath: string): Promise<boolean> {
  try {
    await access(filePath);
    return true;
  } catch (error) {
    if (isMissingEntry(error)) return false;
    throw error;
  }
}

async function refExists(
  context: GitCheckContext,
  gitRunner: GitRunner,
  ref: string,
): Promise<boolean> {
  try {
    const { stdout } = await gitRunner(context.repo.root, ['rev-parse', '-q', '--verify', ref]);
    return stdout.trim() !== '';
  } catch (error) {
    if (isExternalCommandExit(error, 1)) return false;
    throw failedAt('preflight', error);
  }
}

async function isRebasing(
  context: GitCheckContext,
  gitRunner: GitRunner,
  pathExists: PathTest,
): Promise<boolean> {
  for (const name of REBASE_STATE_PATHS) {
    const args = ['rev-parse', '--git-path', name];
    const folder = (await runStep(context, 'preflight', gitRunner, args)).stdout.trim();
    if (folder !== '' && (await pathExists(path.resolve(context.repo.root, folder)))) return true;
  }
  return false;
}

/** Rejects while conflicts or an unfinished operation wait for the user. */
export async function assertNoGitOperationInProgress(
  context: GitCheckContext,
  gitRunner: GitRunner,
  operationPathExists: PathTest = gitOperationPathExists,
): Promise<void> {
  const translate = gitSyncTranslator(context);
  const args = ['ls-files', '--unmerged', '-z'];
  const unmerged = (await runStep(context, 'preflight', gitRunner, args)).stdout;
  if (unmerged !== '') {
    throw refusal('preflight', translate('error.unresolvedConflicts'));
  }
  const operations: string[] = [];
  for (const [ref, operation] of IN_PROGRESS_GIT_REFS) {
    if (await refExists(context, gitRunner, ref)) operations.push(operation);
  }
  if (await isRebasing(context, gitRunner, operationPathExists)) operations.push('rebase');
  if (operations.length > 0) {
    const message = translate('error.operationInProgress', { operations: operations.join(' / ') });
    throw refusal('preflight', message);
  }
}

function reportsUnsetValue(args: readonly string[], error: unknown): boolean {
  const [command, option] = args;
  if (command === 'config' && option === '--get') return isExternalCommandExit(error, 1);
  return (
    command === 'remote' &&
    option === 'get-url' &&
    isExternalCommandExit(error, 2, 128) &&
    /no such remote/i.test(externalCommandOutput(error))
  );
}

async function requiredGitValue(
  { repo }: GitCheckContext,
  gitRunner: GitRunner,
  args: readonly string[],
  message: string,
): Promise<string> {
  const missing = (cause?: unknown) =>
    failedAt('preflight', Object.assign(new Error(message, { cause }), { stderr: message }));
  let value: string;
  try {
    value = (await gitRunner(repo.root, args)).stdout.trim();
  } catch (error) {
    throw reportsUnsetValue(args, error) ? missing(error) : failedAt('preflight', error);
  }
  if (value === '') throw missing();
  return value;
}

export interface GitIdentity {
  readonly name: string;
  readonly email: string;
  readonly origin: string;
}

/** What must hold before anything is committed or published. */
export async function preflightGitSync(
  context: GitCheckContext,
  gitRunner: GitRunner,
  operationPathExists: PathTest = gitOperationPathExists,
): Promise<GitIdentity> {
  const translate = gitSyncTranslator(context);
  const required = (args: readonly string[], key: string) =>
    requiredGitValue(context, gitRunner, args, translate(key));
  const name = await required(['config', '--get', 'user.name'], 'error.gitNameMissing');
  const email = await required(['config', '--get', 'user.email'], 'error.gitEmailMissing');
  const origin = await required(['remote', 'get-url', 'origin'], 'error.originMissing');
  await assertNoGitOperationInProgress(context, gitRunner, operationPathExists);
  return { name, email, origin };
}
