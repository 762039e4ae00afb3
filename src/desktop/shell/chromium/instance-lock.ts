import { createConnection, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { textProperty } from '../../../server/external-command.js';
import { sha256 } from '../../../server/hashes.js';
import { type OtherStart, readOtherStart } from '../other-start.js';

export interface InstanceLock {
  /** False: another process has the lock, and is told of this start. */
  readonly isHeld: boolean;
  /** False when the other process has ended at that moment, and knows nothing. */
  readonly handedOver: Promise<boolean>;
  readonly release: () => void;
}

/** How a connection fails whose other end has ended. */
const ENDED = new Set(['ECONNREFUSED', 'ECONNRESET', 'EPIPE']);

/**
 * Linux frees a name in its abstract space as soon as the process that holds it is gone, even by a
 * crash; and `listening` tells at once who was first.
 */
export function lockInstance(
  userData: string,
  start: OtherStart,
  onOtherStart: (other: OtherStart) => void,
): InstanceLock {
  const name = `\0corvane-${sha256(userData).slice(0, 32)}`;
  const server = createServer((connection) => {
    void text(connection)
      .then((message) => readOtherStart(JSON.parse(message)))
      .then(onOtherStart, () => undefined);
  });
  server.on('error', () => undefined);
  server.listen(name).unref();
  const isHeld = server.listening;
  const handedOver = new Promise<boolean>((resolve) => {
    if (isHeld) resolve(true);
    else {
      createConnection(name)
        .on('error', (error) => resolve(!ENDED.has(textProperty(error, 'code'))))
        .on('close', () => resolve(true))
        .end(JSON.stringify(start));
    }
  });
  return { isHeld, handedOver, release: () => void server.close() };
}
