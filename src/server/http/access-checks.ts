import type { IncomingHttpHeaders } from 'node:http';
import { HttpStatusError } from '../../http-status-error.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { canEditRepository } from '../repository/repositories.js';
import { isLocalRequestAddress, LOCALHOST_HOST } from './addresses.js';

/** What the checks read of a request. */
interface CheckedRequest {
  readonly headers: IncomingHttpHeaders;
  readonly socket: { readonly remoteAddress?: string | undefined };
}

export function canEditRequest(request: CheckedRequest): boolean {
  return isLocalRequestAddress(request.socket.remoteAddress);
}

type Headers = Pick<CheckedRequest, 'headers'>;

const otherOrigin = () =>
  new HttpStatusError(403, 'This local session action cannot be requested from another origin.');

/**
 * Refuses a foreign name that resolves to this machine: its page would count as one of the same
 * origin, and could read every answer.
 */
export function requireLoopbackHost({ headers: { host = LOCALHOST_HOST } }: Headers): void {
  const isLoopbackHost = /^(127\.0\.0\.1|localhost)(:\d*)?$/i.test(host);
  if (!isLoopbackHost || !URL.canParse(`http://${host}`)) throw otherOrigin();
}

/** Refuses requests that a foreign page makes the user's browser send. */
export function requireTrustedLocalBrowserRequest({ headers }: Headers): void {
  const site = (headers['sec-fetch-site'] ?? '').toLowerCase();
  if (site !== '' && site !== 'same-origin' && site !== 'none') {
    throw new HttpStatusError(
      403,
      'This local session action cannot be requested from another site.',
    );
  }
  requireLoopbackHost({ headers });
  const { origin, host = LOCALHOST_HOST } = headers;
  if (!origin) return;
  if (!URL.canParse(origin)) {
    throw new HttpStatusError(403, 'Invalid request origin for this local session.');
  }
  if (new URL(origin).origin !== new URL(`http://${host}`).origin) throw otherOrigin();
}

/**
 * Refuses what an element of a document asks for. An image can have any address: it would hold a
 * watch stream open, or make the server ask others.
 */
export function requireScriptRequest({ headers }: Headers): void {
  const destination = headers['sec-fetch-dest'] ?? 'empty';
  // A person may look at an answer in a tab of its own.
  if (destination === 'empty' || destination === 'document') return;
  throw new HttpStatusError(403, 'This local session action can only be requested by a script.');
}

export function requireLocalRequest(request: CheckedRequest): void {
  if (!canEditRequest(request)) {
    throw new HttpStatusError(403, 'This Corvane action is only available from the local machine.');
  }
  requireTrustedLocalBrowserRequest(request);
}

export function requireEditableRequest(request: CheckedRequest, repo: RepositoryInfo): void {
  if (!canEditRepository(repo, canEditRequest(request))) {
    throw new HttpStatusError(403, 'Editing is only available from the local Corvane app.');
  }
  requireTrustedLocalBrowserRequest(request);
}
