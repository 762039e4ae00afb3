import type { Server, ServerResponse } from 'node:http';
import { finished } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { HttpStatusError } from '../http-status-error.js';
import { sendFailure } from './http/answers.js';

/** For changes of the repository that still run. */
export const CHANGE_PATIENCE_MS = 10_000;

/** A page that is closed together with its server sends its last words at this moment. */
const LAST_WORDS_MS = 250;

export interface EndOptions {
  /** The page has said its last words, so that nobody waits for them. */
  readonly hasPageLeft?: boolean;
}

/** Lets a server end between two changes of the repository instead of in the middle of one. */
interface OrderlyEnd {
  /** Lets a change run and its answer leave, unless the server is ending. */
  runChange(response: ServerResponse, answer: () => Promise<void>): void;
  /** Waits for the changes that run, though not for ever, and then closes all connections. */
  begin(server: Server, options?: EndOptions): Promise<void>;
}

export function createOrderlyEnd(): OrderlyEnd {
  const running = new Set<Promise<void>>();
  let ending: Promise<void> | undefined;
  let isClosed = false;

  async function end(server: Server, { hasPageLeft = false }: EndOptions): Promise<void> {
    if (!hasPageLeft) await wait(LAST_WORDS_MS);
    isClosed = true;
    // One that never listened is closed already, and says so with an error.
    const closed = new Promise<unknown>((resolve) => server.close(resolve));
    await Promise.race([Promise.all(running), wait(CHANGE_PATIENCE_MS, undefined, { ref: false })]);
    server.closeAllConnections();
    await closed;
  }

  return {
    runChange(response, answer) {
      if (isClosed) {
        const message = 'This server is ending and takes no more changes.';
        return sendFailure(response, new HttpStatusError(503, message, 'server_ending'));
      }
      const change = answer().then(() => hasLeft(response));
      running.add(change);
      void change.finally(() => running.delete(change));
    },
    begin: (server, options = {}) => (ending ??= end(server, options)),
  };
}

/** A stream of events has no end to wait for, nor has an answer that nobody reads any more. */
async function hasLeft(response: ServerResponse): Promise<void> {
  if (response.writableEnded) await finished(response).catch(() => undefined);
}
