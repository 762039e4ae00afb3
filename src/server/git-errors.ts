import { EXTERNAL_COMMAND_STATES, externalCommandState, textProperty } from './external-command.js';

/** A folder that lies in no Git repository. */
export class GitRepositoryNotFoundError extends Error {
  override readonly name = 'GitRepositoryNotFoundError';
  readonly code = 'NOT_GIT_REPOSITORY';

  constructor(
    readonly startPath: string,
    options: ErrorOptions = {},
  ) {
    super(`Could not find a git repository from ${startPath}`, options);
  }
}

export function isGitRepositoryNotFoundError(error: unknown): boolean {
  return textProperty(error, 'code') === 'NOT_GIT_REPOSITORY';
}

export function gitCommandReportsMissingRepository(error: unknown): boolean {
  return externalCommandState(error) === EXTERNAL_COMMAND_STATES.INVALID_CONTEXT;
}
