import type { Locale } from '../../public/i18n.js';
import { HttpStatusError } from '../http-status-error.js';
import { textProperty } from './external-command.js';
import { lockInTheWay } from './git/git-error-text.js';
import { localizedServerMessage, type ServerMessageKey } from './server-messages.js';

type Refusal = readonly [statusCode: number, message: ServerMessageKey];

const MISSING: Refusal = [404, 'fileMissing'];

/** What the system says when a caller asked for the wrong thing. */
const REFUSALS: ReadonlyMap<string, Refusal> = new Map([
  ['ENOENT', MISSING],
  ['ENOTDIR', MISSING],
  ['ELOOP', MISSING],
  // A zero character, which no path can hold.
  ['ERR_INVALID_ARG_VALUE', MISSING],
  ['ENAMETOOLONG', [400, 'nameTooLong']],
  ['EACCES', [500, 'accessDenied']],
  ['EPERM', [500, 'accessDenied']],
  ['EROFS', [500, 'diskReadOnly']],
  // What Windows says of a file that another program copies or looks through.
  ['EBUSY', [500, 'fileHeld']],
  ['ENOSPC', [500, 'diskFull']],
  ['EDQUOT', [500, 'diskFull']],
]);

/** What a failed Git command means for who only wanted to save; its own first line says the most. */
function tellGitFailure(error: unknown, locale: Locale): HttpStatusError {
  const said = textProperty(error, 'stderr') || textProperty(error, 'message');
  const lock = lockInTheWay(error);
  const [reason = ''] = said.trim().split('\n');
  const message = lock
    ? localizedServerMessage(locale, 'gitLocked', { file: lock })
    : localizedServerMessage(locale, 'gitFailed', { reason });
  return new HttpStatusError(500, message, undefined, { cause: error });
}

/**
 * Tells in the reader's language what the system and Git say in their own: a file that is not there is
 * no failure of the server. What people cannot read out of it stays as it is.
 */
export function tellFileFailure(error: unknown, locale: Locale): unknown {
  if (textProperty(error, 'externalCommand')) return tellGitFailure(error, locale);
  const code = textProperty(error, 'code');
  const refusal = REFUSALS.get(code);
  if (!refusal) return error;
  const [statusCode, message] = refusal;
  return new HttpStatusError(statusCode, localizedServerMessage(locale, message), code, {
    cause: error,
  });
}
