import type { Locale } from '../../public/i18n.js';
import { HttpStatusError } from '../http-status-error.js';
import { textProperty } from './external-command.js';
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
]);

/**
 * Tells in the reader's language of a file that is not there: that is no failure of the server, and
 * the system's own words name the file's place on this machine. Any other failure stays as it is,
 * also that of a program that is missing.
 */
export function tellFileFailure(error: unknown, locale: Locale): unknown {
  const code = textProperty(error, 'code');
  const refusal = textProperty(error, 'externalCommand') ? undefined : REFUSALS.get(code);
  if (!refusal) return error;
  const [statusCode, message] = refusal;
  return new HttpStatusError(statusCode, localizedServerMessage(locale, message), code, {
    cause: error,
  });
}
