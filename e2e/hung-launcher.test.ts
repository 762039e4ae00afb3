import { expect, test } from 'vitest';
import { freePort, useTerminal } from './terminal.js';

// Alone in its file, since it takes as long as a server may need to finish its changes.
test('a launcher that no longer answers makes room', async () => {
  const { corvane, server } = await useTerminal();
  const port = await freePort();
  await corvane(`--port ${port}`);
  process.kill(await server(), 'SIGSTOP');
  expect(await corvane(`--port ${port}`)).toContain(`Corvane running at http://127.0.0.1:${port}/`);
});
