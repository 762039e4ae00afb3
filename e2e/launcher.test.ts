import { existsSync } from 'node:fs';
import { cp, mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import path from 'node:path';
import { expect, test } from 'vitest';
import { runExternalCommand } from '../src/server/external-command.js';
import { runGitCommand } from '../src/server/git/git-command.js';
import { listenWithFallback } from '../src/server/http/listen.js';
import { isProcessAlive } from '../src/server/process-alive.js';
import { freePort, PROGRAM, useTerminal } from './terminal.js';

test('a second command finds the server of the first, also after Ctrl+Z', async () => {
  const { root, corvane, server } = await useTerminal();
  const port = await freePort();
  const address = `http://127.0.0.1:${port}/?repo=notes&file=`;
  const docs = path.join(root, 'docs');
  expect(await corvane(`a.md --port ${port}`, { cwd: docs })).toBe(
    `Corvane running at ${address}docs%2Fa.md\nPress Ctrl+C to stop.\n`,
  );
  process.kill(await server(), 'SIGSTOP');
  expect(await corvane(`README.md --port ${port}`)).toBe(
    `Corvane already running at ${address}README.md\n`,
  );
});

test('the page opens in the browser', async () => {
  const { root, corvane } = await useTerminal();
  const [openers, opened] = [path.join(root, '../openers'), path.join(root, '../opened')];
  await mkdir(openers);
  for (const name of ['open', 'xdg-open']) {
    const script = `#!/bin/sh\nprintf %s "$1" > '${opened}'\n`;
    await writeFile(path.join(openers, name), script, { mode: 0o755 });
  }
  const port = await freePort();
  await corvane(`docs/a.md --port ${port}`, { openers });
  await expect
    .poll(() => existsSync(opened) && readFile(opened, 'utf8'))
    .toBe(`http://127.0.0.1:${port}/?repo=notes&file=docs%2Fa.md`);
});

test('a server stays where its page waits, until a command wants it elsewhere', async () => {
  const { corvane, server } = await useTerminal();
  const other = createServer((_request, response) => response.end('something else'));
  const wanted = await listenWithFallback(other, await freePort());
  const address = /http:\/\/[\d.:]+/.exec(await corvane(`--port ${wanted}`))?.[0];
  expect(address).not.toContain(`:${wanted}`);
  other.close();

  const first = await server();
  await fetch(`${address}/api/restart`, { method: 'POST' });
  await expect.poll(server).not.toBe(first);
  expect((await fetch(`${address}/api/health`)).ok).toBe(true);

  expect(await corvane(`--port ${wanted}`)).toContain(
    `already running at http://127.0.0.1:${wanted}/`,
  );
});

test('a server restarts after an update of the program, whatever became of its document', async () => {
  const { root, corvane, server } = await useTerminal();
  const program = path.join(root, '../program');
  await cp(PROGRAM, program, { recursive: true });
  await symlink(path.join(PROGRAM, '../node_modules'), path.join(program, 'node_modules'));
  const port = await freePort();
  await corvane(`docs/a.md --port ${port}`, { program });
  const first = await server();

  await writeFile(path.join(program, 'public/new.js'), '');
  await rm(path.join(root, 'docs'), { recursive: true });
  expect(await corvane(`--port ${port}`, { program })).toBe(
    `Corvane already running at http://127.0.0.1:${port}/?repo=notes\n`,
  );
  // It notes its process right after it answers.
  await expect.poll(server).not.toBe(first);
});

test.each(['restart', 'SIGTERM'])('a %s lets a sync finish, and nothing else', async (end) => {
  const { root, corvane, server } = await useTerminal();
  const git = async (...args: string[]) => (await runGitCommand(root, args)).stdout;
  await git('init', '--quiet', '--bare', '--template=', '-b', 'main', '../remote.git');
  await git('remote', 'add', 'origin', '../remote.git');
  await git('push', '--quiet', '-u', 'origin', 'main');
  await mkdir(path.join(root, '.git/hooks'));
  await writeFile(
    path.join(root, '.git/hooks/pre-commit'),
    '#!/bin/sh\ntouch ../committing\nsleep 40 &\nsleep 1\n',
    {
      mode: 0o755,
    },
  );
  await writeFile(path.join(root, 'new.md'), '');

  const address = /http:\/\/[\d.:]+/.exec(await corvane(`--port ${await freePort()}`))?.[0];
  const sync = fetch(`${address}/api/git-sync`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{"allChanges":true}',
  });
  sync.catch(() => undefined);
  await expect.poll(() => existsSync(path.join(root, '../committing'))).toBe(true);
  const pid = await server();
  if (end === 'restart') await fetch(`${address}/api/restart`, { method: 'POST' });
  else process.kill(pid, end);
  await expect.poll(() => git('ls-tree', 'origin/main')).toContain('new.md');
  await expect.poll(() => isProcessAlive(pid)).toBe(false);
});

test('what cannot be served is told', async () => {
  const { root, corvane } = await useTerminal();
  const outside = path.join(root, '..');
  expect(await corvane('', { cwd: outside })).toBe(
    `Could not find a git repository from ${outside}\n`,
  );
  for (const port of ['abc', '70000']) {
    expect(await corvane(`--port ${port}`)).toBe('--port needs a number from 0 to 65535.\n');
  }
  expect(await corvane('missing.md')).toBe('There is no document "missing.md" here.\n');
});

test.each([
  ['without Git', 'PATH=', 'Git was not found. Install it, then start Corvane again.'],
  ['in a deleted folder', 'rmdir "$PWD"', 'This folder is gone. Start Corvane in another one.'],
])('%s a sentence says what to do', async (_, before, sentence) => {
  const { root } = await useTerminal();
  const cwd = path.join(root, 'empty');
  await mkdir(cwd);
  const command = `${before}; exec "$0" "$1"`;
  const entry = path.join(PROGRAM, 'src/cli/corvane.js');
  const starting = runExternalCommand('sh', ['-c', command, process.execPath, entry], { cwd });
  await expect(starting).rejects.toMatchObject({ code: 1, stderr: `${sentence}\n` });
});
