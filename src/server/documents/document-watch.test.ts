import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { type IncomingMessage, request } from 'node:http';
import path from 'node:path';
import { expect, test } from 'vitest';
import { sha256 } from '../hashes.js';
import { useTestServer } from '../testing/test-server.js';

test('the stream tells of each change once it has settled, also of a file moved into place', async () => {
  const server = await useTestServer();
  const file = path.join(server.root, 'README.md');
  const outgoing = request({ port: server.port, host: '127.0.0.1', path: '/api/watch' }).end();
  const [response]: IncomingMessage[] = await once(outgoing, 'response');
  if (!response) throw new Error('The stream did not begin.');
  expect(response.headers['content-type']).toBe('text/event-stream; charset=utf-8');
  const events = response.setEncoding('utf8')[Symbol.asyncIterator]();
  const next = async (): Promise<string> => String((await events.next()).value);

  writeFileSync(file, 'one');
  writeFileSync(file, 'two');
  const change = await next();
  expect(change).toMatch(/^event: change\ndata: \{"repo":"notes","branch":"main",.*\}\n\n$/);
  expect(change).toContain(sha256('two'));

  await server.git('switch', '--quiet', '-c', 'draft');
  for (const text of ['three', 'four']) {
    await writeFile(`${file}.new`, text);
    await rename(`${file}.new`, file);
    const moved = await next();
    expect(moved).toContain('"branch":"draft"');
    expect(moved).toContain(sha256(text));
  }

  await rm(file);
  expect(await next()).toBe(
    'event: error\ndata: {"error":"This file or folder does not exist."}\n\n',
  );
  await writeFile(file, 'back');
  expect(await next()).toContain(sha256('back'));
  outgoing.destroy();
});

test('there is no stream for a file that cannot be opened', async () => {
  const server = await useTestServer();
  expect(await server.ask('/api/watch?file=missing.md')).toMatchObject({ status: 404 });
  expect(await server.ask('/api/watch?file=../outside.md')).toMatchObject({ status: 500 });
});

test('many windows leave the browser connections to load documents with', async () => {
  const server = await useTestServer();
  const open = async () => {
    const outgoing = request({ port: server.port, host: '127.0.0.1', path: '/api/watch' }).end();
    const [response]: IncomingMessage[] = await once(outgoing, 'response');
    return { outgoing, status: response?.statusCode };
  };
  const windows = [await open(), await open(), await open(), await open()];
  expect(windows.map(({ status }) => status)).toEqual([200, 200, 200, 204]);
  windows[0]?.outgoing.destroy();
  await expect.poll(async () => (await open()).status).toBe(200);
  for (const { outgoing } of windows) outgoing.destroy();
});
