import type { Readable, Writable } from 'node:stream';
import { createListeners, type Listeners } from '../listeners.js';
import type { Commands, Events } from './protocol.js';

/** One page, or the browser itself. */
export interface Session {
  readonly send: <Name extends keyof Commands>(
    method: Name,
    params: Commands[Name][0],
  ) => Promise<Commands[Name][1]>;
  readonly on: Listeners<Events>['on'];
}

export interface DevTools extends Session {
  readonly attach: (targetId: string) => Promise<Session>;
  /** Speaks with what Chromium has attached by itself, and keeps nothing of it. */
  readonly speakWith: (sessionId: string) => Pick<Session, 'send'>;
}

interface Waiting {
  readonly resolve: (result: Commands[keyof Commands][1]) => void;
  readonly reject: (error: Error) => void;
}

/** Speaks with Chromium over its two pipes: JSON texts, each ended by a NUL. */
export function connectDevTools(input: Writable, output: Readable): DevTools {
  const waiting = new Map<number, Waiting>();
  const sessions = new Map<string, Listeners<Events>>();
  let lastId = 0;

  const receive = (text: string) => {
    // Chromium keeps to its protocol: the types of `Commands` and `Events` hold from here on.
    const { id, result, error, sessionId = '', method, params } = JSON.parse(text);
    if (id === undefined) {
      sessions.get(sessionId)?.tell(method, params);
      return;
    }
    const caller = waiting.get(id);
    waiting.delete(id);
    if (error) caller?.reject(new Error(error.message));
    else caller?.resolve(result);
  };

  const parts: string[] = [];
  output.setEncoding('utf8');
  output.on('data', (chunk: string) => {
    const [end = '', ...begun] = chunk.split('\0');
    parts.push(end);
    for (const next of begun) {
      receive(parts.splice(0).join(''));
      parts.push(next);
    }
  });
  const fail = () => {
    for (const { reject } of waiting.values()) reject(new Error('Chromium is gone.'));
    waiting.clear();
  };
  output.on('close', fail);
  input.on('error', fail);

  const speakWith = (sessionId?: string): Pick<Session, 'send'> => ({
    send: (method, params) =>
      new Promise((resolve, reject) => {
        lastId += 1;
        waiting.set(lastId, { resolve, reject });
        input.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      }),
  });
  const createSession = (sessionId?: string): Session => {
    const listeners = createListeners<Events>();
    sessions.set(sessionId ?? '', listeners);
    return { ...speakWith(sessionId), on: listeners.on };
  };

  const browser = createSession();
  return {
    ...browser,
    attach: async (targetId) => {
      const { sessionId } = await browser.send('Target.attachToTarget', {
        targetId,
        flatten: true,
      });
      return createSession(sessionId);
    },
    speakWith,
  };
}
