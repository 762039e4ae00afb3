import { constants } from 'node:os';
import type { PreviewServer } from '../server/preview-server.js';

/** Ctrl+C, a polite kill, and a terminal that was closed. */
const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const;

/** The shell, the terminal and npm each pass a signal on, so that one may arrive several times. */
const ECHO_MS = 200;

/** Lets a signal end the server after the changes that run; a second signal ends it at once. */
export function endOnSignals(server: PreviewServer): void {
  let firstAt: number | undefined;
  for (const signal of SIGNALS) {
    process.on(signal, () => {
      const now = performance.now();
      firstAt ??= now;
      if (now - firstAt > ECHO_MS) process.exit(128 + constants.signals[signal]);
      void server.end().finally(() => process.exit());
    });
  }
}
