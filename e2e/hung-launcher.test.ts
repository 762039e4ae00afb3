import { expect, test, vi } from 'vitest';
import { freePort, useTerminal } from './terminal.js';

const HANG = 'Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0)';

// Alone in its file, since it takes as long as a server may need to finish its changes.
test('a launcher that no longer answers makes room', async () => {
  const { corvane, server } = await useTerminal();
  const port = await freePort();
  const script = encodeURIComponent(`process.on("SIGUSR2", () => ${HANG})`);
  vi.stubEnv('NODE_OPTIONS', `--import=data:text/javascript,${script}`);
  await corvane(`--port ${port}`);
  process.kill(await server(), 'SIGUSR2');
  expect(await corvane(`--port ${port}`)).toContain(`Corvane running at http://127.0.0.1:${port}/`);
});
