import type { TakenBack } from '../../../src/types/documents.js';
import { t } from './start-values.js';
import { state } from './state.js';

type QueryValue = string | number | boolean | null | undefined;

/** Git or the remote may be slow, but a question that is never answered must not be the last one. */
const ANSWER_LIMIT_MS = 120_000;

/** An answer that gets lost must not keep anybody from writing on. */
export const WRITE_LIMIT_MS = 15_000;

/** Chromium refuses to keep larger bodies alive beyond the page. */
const KEEPALIVE_LIMIT_BYTES = 64 * 1024;

export interface ApiRefusal {
  readonly ok: false;
  /** 0 when the server cannot be reached. */
  readonly status: number;
  readonly error: string;
  readonly code: string;
  readonly body: RefusalBody;
}

export type ApiAnswer<Payload> = { readonly ok: true; readonly data: Payload } | ApiRefusal;

/**
 * The address of a request. It names the worktree too, so that a page that outlives a switch is
 * refused by the next server on its port.
 */
export function apiUrl(
  pathname: string,
  params: Readonly<Record<string, QueryValue>> = {},
): string {
  const query = new URLSearchParams({ repo: state.currentRepo, worktree: state.currentWorktreeId });
  for (const [key, value] of Object.entries(params)) {
    if (value !== null && value !== undefined) query.set(key, String(value));
  }
  return `${pathname}?${query.toString()}`;
}

declare global {
  interface Window {
    readonly CORVANE_EARLY_RESPONSES?: Map<string, Promise<Response>>;
  }
}

/** The page's first inline script has begun with some. */
const earlyResponses = window.CORVANE_EARLY_RESPONSES ?? new Map<string, Promise<Response>>();

/** Asks at once for what `requestJson` will soon ask for under the same address. */
export function requestEarly(url: string): void {
  if (earlyResponses.has(url)) return;
  const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
  const response = fetch(url, { cache: 'no-store', signal });
  // Whoever takes the response over hears of its failure.
  response.catch(() => undefined);
  earlyResponses.set(url, response);
}

function takeEarlyResponse(url: string): Promise<Response> | undefined {
  const response = earlyResponses.get(url);
  earlyResponses.delete(url);
  return response;
}

/** What nobody took over would be out of date later, and keeps a connection busy until it is read. */
export function dropEarlyResponses(): void {
  for (const response of earlyResponses.values()) {
    response.then(({ body }) => body?.cancel()).catch(() => undefined);
  }
  earlyResponses.clear();
}

/** Chromium hands a long text over in half the time when it is read piece by piece. */
async function readText({ body }: Response): Promise<string> {
  const decoder = new TextDecoder();
  const reader = body?.getReader();
  let text = '';
  for (;;) {
    const { done = true, value } = (await reader?.read()) ?? {};
    text += decoder.decode(value, { stream: !done });
    if (done) return text;
  }
}

export interface RefusalBody {
  readonly error?: string;
  readonly code?: string;
  /** What the file holds that a save did not replace. */
  readonly source?: string;
  readonly sourceHash?: string;
  readonly takenBack?: TakenBack;
}

/** Another repository's server may have taken over the port; it knows ours by its number at most. */
const OTHER_REPOSITORY = 'repository_unavailable';

/** Why the server refused, as a sentence for people. */
export function refusalText({ error, code }: RefusalBody, fallback: string): string {
  if (code !== OTHER_REPOSITORY) return error || fallback;
  const { currentRepo, repositories } = state;
  const repository = repositories.find(({ id }) => id === currentRepo)?.name ?? currentRepo;
  return t('error.otherRepository', { repository });
}

/** Rejects when the server cannot be reached or a success is no JSON; refusals are answers. */
export async function requestJson<Payload>(
  url: string,
  options?: RequestInit,
  fallbackError = t('error.load'),
): Promise<ApiAnswer<Payload>> {
  const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
  const response = await (takeEarlyResponse(url) ?? fetch(url, { signal, ...options }));
  if (response.ok) return { ok: true, data: JSON.parse(await readText(response)) };
  const body: RefusalBody = await response.json().catch(() => ({}));
  return {
    ok: false,
    status: response.status,
    error: refusalText(body, fallbackError),
    code: body.code ?? '',
    body,
  };
}

/** Whether a file has gone. The server of another repository cannot tell, and knows none of ours. */
export function isFileMissing({ status, code }: ApiRefusal): boolean {
  return status === 404 && code !== OTHER_REPOSITORY;
}

/** What the page itself answers in the server's place. */
export function refusal(error: string): ApiRefusal {
  return { ok: false, status: 0, error, code: '', body: {} };
}

/** Stands for the answer where the server cannot be reached or what it answered cannot be read. */
export function noAnswer(error: string): () => ApiRefusal {
  return () => refusal(error);
}

/** Whether a question was given up. A server that is away fails otherwise. */
export function isAnswerOverdue(error: unknown): boolean {
  return error instanceof DOMException;
}

/** Whether a request with this body can outlive the page. */
export function fitsKeepalive(body: unknown): boolean {
  return new Blob([JSON.stringify(body)]).size < KEEPALIVE_LIMIT_BYTES;
}

interface PostOptions {
  /** Let the request outlive the page, where its body is small enough for it. */
  readonly keepalive?: boolean;
  readonly fallbackError?: string;
  readonly signal?: AbortSignal;
}

export async function postJson<Payload>(
  url: string,
  body: unknown,
  { keepalive = false, fallbackError, signal }: PostOptions = {},
): Promise<ApiAnswer<Payload>> {
  return requestJson<Payload>(
    url,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      keepalive: keepalive && fitsKeepalive(body),
      signal: signal ?? null,
      // The browser opens six connections to a server, but further ones for requests without
      // credentials: so no text waits behind questions that Git or the remote is slow to answer.
      credentials: 'omit',
    },
    fallbackError,
  );
}
