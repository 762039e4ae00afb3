import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { isRecord } from '../../public/json-value.js';
import { finishInterruptedChanges } from './change-journal.js';
import { tellFileFailure } from './file-failures.js';
import { settleInterruptedMoves } from './git/move/interrupted-moves.js';
import { requireScriptRequest } from './http/access-checks.js';
import { PlainTextRefusal, sendFailure } from './http/answers.js';
import { PUBLIC_FILES, sendPublicFile } from './http/public-files.js';
import { createOrderlyEnd, type EndOptions } from './orderly-end.js';
import { previewLocaleFromRequest } from './request-repository.js';
import { findRoute } from './routes/index.js';
import {
  createServerContext,
  type PreviewServerOptions,
  type ServerContext,
} from './server-context.js';
import { queueWrite } from './write-queue.js';

export interface PreviewServer extends Server {
  /** Tells the server of preferences that the desktop app saved by itself. */
  updateDesktopPreferences(preferences: unknown): void;
  /**
   * Closes the server without breaking off a change: takes no new ones, lets saves, renames and Git
   * steps finish for ten seconds at most, and then closes all connections.
   */
  end(options?: EndOptions): Promise<void>;
}

/** The server of one repository, not yet listening. */
export function createPreviewServer(options: PreviewServerOptions): PreviewServer {
  const context = createServerContext(options);
  const { root } = context.repository;
  // In the queue, so that everybody who reads or writes a document waits for it.
  const settle = queueWrite(root, () => finishInterruptedChanges(root));
  settle
    .then(() => settleInterruptedMoves(root))
    .catch((error: unknown) => {
      console.error(`Could not finish the changes of an earlier server: ${String(error)}`);
    });
  const orderlyEnd = createOrderlyEnd();
  const server = createServer((request, response) => {
    const answer = () =>
      handleRequest(request, response, context).catch((error: unknown) => {
        sendFailure(response, error);
      });
    if (request.method === 'POST') orderlyEnd.runChange(response, answer);
    else void answer();
  });
  let disposed: Promise<void> | undefined;
  server.on('close', () => {
    disposed = context.remoteMergePreparations.dispose();
  });
  return Object.assign(server, {
    updateDesktopPreferences(preferences: unknown) {
      context.desktopPreferences = isRecord(preferences) ? { ...preferences } : null;
    },
    async end(endOptions?: EndOptions) {
      await orderlyEnd.begin(server, endOptions);
      await disposed;
    },
  });
}

export async function handleRequest(
  request: IncomingMessage,
  response: ServerResponse,
  context: ServerContext,
): Promise<void> {
  // A foreign page could show the workbench in a frame and lead clicks to it.
  response.setHeader('Content-Security-Policy', "frame-ancestors 'none'");
  if (request.method !== 'GET' && request.method !== 'POST') {
    throw new PlainTextRefusal(405, 'Method Not Allowed');
  }
  const url = requestUrl(request);
  const publicFile = url.pathname.slice(1);
  if (PUBLIC_FILES.has(publicFile)) return sendPublicFile(response, publicFile);
  if (url.pathname.startsWith('/api/')) requireScriptRequest(request);
  const route = await findRoute(url.pathname);
  if (!route) throw new PlainTextRefusal(404, 'Not Found');
  const locale = previewLocaleFromRequest(url);
  try {
    await route({ request, response, url, locale, context });
  } catch (error) {
    throw tellFileFailure(error, locale);
  }
}

/** The Host header plays no part in finding a route. */
function requestUrl({ url = '/' }: IncomingMessage): URL {
  const base = 'http://127.0.0.1';
  // A target like "//x" would be read as another host.
  return new URL(url.startsWith('/') ? base + url : url, base);
}
