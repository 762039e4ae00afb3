import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';

test('writes that come together on a detached HEAD get one branch', async () => {
  const server = await useTestServer();
  await server.git('switch', '--quiet', '--detach');
  const refused = await server.post('/api/create-directory', { name: 'a:b' });
  expect([refused.status, await server.git('branch', '--show-current')]).toEqual([400, '']);

  const answers = await Promise.all(
    ['a', 'b', 'c', 'd'].map((name) => server.post('/api/create-directory', { name })),
  );
  const branch = await server.git('branch', '--show-current');
  expect(branch).not.toBe('');
  expect(answers.map((answer) => answer.json())).toEqual(
    answers.map(() => expect.objectContaining({ branch })),
  );
  expect(await server.git('branch', '--format', '%(refname:short)')).toBe(`${branch}\nmain`);
});

test('a folder loses its placeholder to its first document', async () => {
  const server = await useTestServer();
  await server.post('/api/create-directory', { name: 'docs' });
  expect(await readdir(path.join(server.root, 'docs'))).toEqual(['.gitkeep']);
  await server.post('/api/create-document', { directory: 'docs', name: 'Plan' });
  expect(await readdir(path.join(server.root, 'docs'))).toEqual(['Plan.md']);
});

test.each([
  ['/api/rename-file', { path: 'a.md', name: 'b.md' }, ['README.md', 'b.md']],
  ['/api/delete-path', { path: 'a.md' }, ['README.md']],
])('%s shows first what it would do, and does that', async (route, request, files) => {
  const server = await useTestServer({ 'README.md': '[a](a.md)', 'a.md': '' });
  await server.git('switch', '--quiet', '--detach');
  const preview = await server.post(route, request);
  expect(preview.json()).toMatchObject({ path: 'a.md', referenceCount: 1 });
  expect(await server.git('branch', '--show-current')).toBe('');

  const { fingerprint } = Object(preview.json());
  const stale = await server.post(route, { ...request, fingerprint: `${fingerprint}0` });
  expect(stale.json()).toMatchObject({ code: 'file_operation_stale' });
  const done = await server.post(route, { ...request, fingerprint });
  expect(done.json()).toMatchObject({ path: 'a.md', branchCreated: false });
  expect((await readdir(server.root)).filter((name) => name !== '.git')).toEqual(files);
});
