import { createServer, type Server } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { laterPorts, listenWithFallback, tellsTakenPort } from './listen.js';

function useServer(): Server {
  const server = createServer();
  onTestFinished(() => void server.close());
  return server;
}

test('a taken port is made free if possible, else the next one stands in', async () => {
  const first = useServer();
  const port = await listenWithFallback(first, 0);
  expect(await listenWithFallback(useServer(), port)).toBeGreaterThan(port);

  const freePort = async () => {
    first.close();
    return true;
  };
  expect(await listenWithFallback(useServer(), port, freePort)).toBe(port);
});

test('only a taken port is passed over', async () => {
  await expect(listenWithFallback(useServer(), 70_000)).rejects.toThrow('port');
  const refusal = (code: string) => Object.assign(new Error(), { code });
  expect(tellsTakenPort(refusal('EADDRINUSE'), 'linux')).toBe(true);
  expect(tellsTakenPort(refusal('EACCES'), 'linux')).toBe(false);
  expect(tellsTakenPort(refusal('EACCES'), 'win32')).toBe(true);
  expect(laterPorts(65_533)).toEqual([65_534, 65_535]);
});
