import type { RepositoryInfo } from '../../types/repository.js';
import {
  EXTERNAL_COMMAND_STATES,
  type ExternalCommandResult,
  textProperty,
} from '../external-command.js';
import type { GitRunner } from './git-command.js';

/** The steps of all Git workflows, by the names that users and agents read in a failure. */
export type GitStep =
  | 'add'
  | 'advance branch'
  | 'apply prepared remote merge'
  | 'check origin'
  | 'check remote'
  | 'commit'
  | 'compare remote'
  | 'confirm local changes'
  | 'confirm remote version'
  | 'confirm workspace version'
  | 'create recovery ref'
  | 'diff staged'
  | 'fast-forward'
  | 'fetch'
  | 'git'
  | 'head changed'
  | 'list remote changes'
  | 'load prepared remote merge'
  | 'merge remote'
  | 'merge snapshots'
  | 'preflight'
  | 'prepare remote merge'
  | 'push'
  | 'read remote'
  | 'rebase remote'
  | 'reset index'
  | 'set upstream'
  | 'status'
  | 'sync guard'
  | 'validate'
  | 'verify publication'
  | 'verify workspace'
  | 'workspace changed';

/** Marks a failure, of whatever kind, with the step in which it happened. */
export function failedAt(
  step: GitStep,
  failure: unknown,
  details: { readonly corvaneRecovery?: string } = {},
): unknown {
  const error = failure instanceof Object ? failure : new Error(String(failure));
  return Object.assign(error, { step, ...details });
}

/** A workflow's own decision to stop, told in words for the user. */
export function refusal(step: GitStep, message: string): unknown {
  // The message may name files; no phrase in it is to be taken for one of Git's.
  const externalCommandState = EXTERNAL_COMMAND_STATES.FAILED;
  return failedAt(step, Object.assign(new Error(message), { externalCommandState }));
}

/** The step that a failure was marked with, or an empty text. */
export function stepOf(failure: unknown): string {
  return textProperty(failure, 'step');
}

/** A runner whose failures are marked with the step. */
export function runnerAt(step: GitStep, gitRunner: GitRunner): GitRunner {
  return async (cwd, args) => {
    try {
      return await gitRunner(cwd, args);
    } catch (error) {
      throw failedAt(step, error);
    }
  };
}

export async function runStep(
  { repo }: { readonly repo: Pick<RepositoryInfo, 'root'> },
  step: GitStep,
  gitRunner: GitRunner,
  args: readonly string[],
): Promise<ExternalCommandResult> {
  return runnerAt(step, gitRunner)(repo.root, args);
}
