import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Locale } from '../../../public/i18n.js';
import type { RepositoryInfo } from '../../types/repository.js';
import { requireEditableRequest, requireLocalRequest } from '../http/access-checks.js';
import { PlainTextRefusal } from '../http/answers.js';
import { requestRepository } from '../request-repository.js';
import type { ServerContext } from '../server-context.js';

/** One request with all that a route needs to answer it. */
export interface Exchange {
  readonly request: IncomingMessage;
  readonly response: ServerResponse;
  readonly url: URL;
  /** Of the messages for people. */
  readonly locale: Locale;
  readonly context: ServerContext;
}

/** A route answers by itself; what it throws becomes the answer of a failed request. */
export type Route = (exchange: Exchange) => Promise<void>;

/** Routes by their path. */
export type RouteTable = Readonly<Record<string, Route>>;

export function requireMethod({ request }: Exchange, method: 'GET' | 'POST'): void {
  if (request.method !== method) throw new PlainTextRefusal(405, 'Method Not Allowed');
}

/** The repository of a request that comes from this machine. */
export async function localRequestRepository({
  request,
  url,
  context,
}: Exchange): Promise<RepositoryInfo> {
  requireLocalRequest(request);
  return requestRepository(url, context);
}

/** The repository of a request that may change its files or start programs with them. */
export async function editableRequestRepository(
  exchange: Exchange,
  method: 'GET' | 'POST',
): Promise<RepositoryInfo> {
  const repo = await localRequestRepository(exchange);
  requireEditableRequest(exchange.request, repo);
  requireMethod(exchange, method);
  return repo;
}
