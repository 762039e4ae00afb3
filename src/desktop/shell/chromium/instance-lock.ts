import { createConnection, createServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { sha256 } from '../../../server/hashes.js';
import { type OtherStart, readOtherStart } from '../other-start.js';

export interface InstanceLock {
  /** False: another process has the lock, and is told of this start. */
  readonly isHeld: boolean;
  /** Settles once the other process knows. */
  readonly handedOver: Promise<unknown>;
  readonly release: () => void;
}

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
  const handedOver = new Promise<void>((resolve) => {
    if (isHeld) resolve();
    else {
      createConnection(name)
        .on('error', () => resolve())
        .on('close', () => resolve())
        .end(JSON.stringify(start));
    }
  });
  return { isHeld, handedOver, release: () => void server.close() };
}
