import { existsSync, writeFileSync } from 'node:fs';
import { link, readFile, symlink, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setImmediate, setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';
import { queueWrite } from '../write-queue.js';
import { previewRepositoryFileRename, renameRepositoryFile } from './file-rename.js';

const DOCUMENTS = {
  'README.md': '[a](docs/a.md#top) [again][a]\n\n[a]: docs/a.md\n',
  'docs/a.md': '# A\n\n[here](a.md#top)\n',
  'docs/b.md': '[a](./a.md)\n',
  'docs/data.csv': 'a,b\n',
  'notes.txt': 'docs/a.md',
};

test('a renamed file takes its references with it', async () => {
  const server = await useTestServer(DOCUMENTS);
  await server.git('checkout', '--quiet', '--detach');
  const request = { path: 'docs/a.md', name: ' 第一 章.md ' };
  const preview = await server.post('/api/rename-file', request);
  const expected = {
    path: 'docs/a.md',
    targetPath: 'docs/第一 章.md',
    name: '第一 章.md',
    fingerprint: expect.stringMatching(/^[0-9a-f]{64}$/),
    referenceCount: 4,
    referenceFileCount: 3,
    referenceFiles: ['README.md', 'docs/a.md', 'docs/b.md'],
  };
  expect([preview.status, preview.json()]).toEqual([200, expected]);
  expect(await server.git('branch', '--show-current')).toBe('');
  expect(await server.git('status', '--porcelain')).toBe('');

  const options = { repoRoot: server.root, filePath: request.path, name: request.name };
  const { fingerprint } = await previewRepositoryFileRename(options);
  const renamed = await server.post('/api/rename-file', { ...request, fingerprint });
  const branch = await server.git('branch', '--show-current');
  expect(renamed.json()).toEqual({ ...expected, branch, branchCreated: true });
  const read = (file: string) => readFile(path.join(server.root, file), 'utf8');
  const newLink = encodeURI('第一 章.md');
  expect(await read('README.md')).toBe(
    `[a](docs/${newLink}#top) [again][a]\n\n[a]: docs/${newLink}\n`,
  );
  expect(await read('docs/第一 章.md')).toBe(`# A\n\n[here](${newLink}#top)\n`);
  expect(await read('docs/b.md')).toBe(`[a](./${newLink})\n`);
  expect(existsSync(path.join(server.root, 'docs/a.md'))).toBe(false);
});

test('what cannot be renamed, or not to this name', async () => {
  const server = await useTestServer(DOCUMENTS);
  await symlink('a.md', path.join(server.root, 'docs/link.md'));
  const refusals = [
    ['', 'b.md', 400, 'file_path_required'],
    ['/docs/a.md', 'b.md', 400, 'file_path_invalid'],
    ['docs/gone.md', 'b.md', 404, 'file_unavailable'],
    ['docs', 'b', 400, 'regular_file_required'],
    ['docs/link.md', 'b.md', 400, 'regular_file_required'],
    ['docs/a.md', '../a.md', 400, 'file_name_invalid'],
    ['docs/a.md', 'a.md ', 400, 'file_name_unchanged'],
    ['docs/a.md', 'b.md', 409, 'file_target_conflict'],
    ['docs/a.md', 'link.md', 409, 'file_target_conflict'],
  ] as const;
  for (const [file, name, status, code] of refusals) {
    const answer = await server.post('/api/rename-file', { path: file, name });
    const refusal = { status, text: expect.stringContaining(code) };
    expect(answer, `${file} to ${name}`).toMatchObject(refusal);
  }
});

test('only documents and pictures are followed, and only in documents that can be written back', async () => {
  const { root } = await useTestServer({
    ...DOCUMENTS,
    'data.md': '[data](docs/data.csv)',
    'picture.png': '',
    'a.mdx': '<img src="picture.png" alt="" />',
  });
  const latin1 = Buffer.from('![é](picture.png)', 'latin1');
  await writeFile(path.join(root, 'latin1.md'), latin1);
  const rename = async (filePath: string, name: string) => {
    const { fingerprint } = await previewRepositoryFileRename({ repoRoot: root, filePath, name });
    return renameRepositoryFile({ repoRoot: root, filePath, name, fingerprint });
  };
  expect(await rename('docs/data.csv', 'b.csv')).toMatchObject({ referenceCount: 0 });
  expect(await rename('picture.png', 'photo.png')).toMatchObject({ referenceFiles: ['a.mdx'] });
  expect(await readFile(path.join(root, 'latin1.md'))).toEqual(latin1);
});

test('a change of letter case is no conflict where both names lead to the file', async () => {
  const { root } = await useTestServer({ 'a.md': '', 'b.md': '[a](a.md)' });
  // A second link stands in for a file system that ignores case; on such a one it exists already.
  await link(path.join(root, 'a.md'), path.join(root, 'A.md')).catch(() => undefined);
  const options = { repoRoot: root, filePath: 'a.md', name: 'A.md' };
  const { fingerprint } = await previewRepositoryFileRename(options);
  await renameRepositoryFile({ ...options, fingerprint });
  expect(await readFile(path.join(root, 'b.md'), 'utf8')).toBe('[a](A.md)');
});

test('a document with two names gets its new text once', async () => {
  const { root } = await useTestServer({ 'a.md': '', 'b.md': '[a](a.md)' });
  await link(path.join(root, 'b.md'), path.join(root, 'c.md'));
  const options = { repoRoot: root, filePath: 'a.md', name: 'd.md' };
  const { fingerprint } = await previewRepositoryFileRename(options);
  await renameRepositoryFile({ ...options, fingerprint });
  expect(await readFile(path.join(root, 'c.md'), 'utf8')).toBe('[a](d.md)');
});

test('a document saved while the user confirms makes the rename stale', async () => {
  const server = await useTestServer(DOCUMENTS);
  const request = { path: 'docs/a.md', name: 'c.md' };
  const options = { repoRoot: server.root, filePath: request.path, name: request.name };
  const { fingerprint } = await previewRepositoryFileRename(options);
  await writeFile(path.join(server.root, 'docs/b.md'), '[a](a.md) and more');
  const answer = await server.post('/api/rename-file', { ...request, fingerprint });
  expect(answer).toMatchObject({ status: 409, text: expect.stringContaining('_stale') });
  expect(existsSync(path.join(server.root, 'docs/a.md'))).toBe(true);
});

test('a document saved during the rename keeps its text, and everything else is put back', async () => {
  const server = await useTestServer(DOCUMENTS);
  const options = { repoRoot: server.root, filePath: 'docs/a.md', name: 'c.md' };
  const { fingerprint } = await previewRepositoryFileRename(options);
  const renaming = renameRepositoryFile({ ...options, fingerprint });
  while (!existsSync(path.join(server.root, 'docs/c.md'))) await setImmediate();
  writeFileSync(path.join(server.root, 'docs/b.md'), 'saved meanwhile');

  await expect(renaming).rejects.toMatchObject({ code: 'file_operation_stale' });
  expect(await readFile(path.join(server.root, 'docs/b.md'), 'utf8')).toBe('saved meanwhile');
  expect(await server.git('status', '--porcelain')).toBe('M docs/b.md');
});

test('a file that appears at the new name during the rename is not replaced', async () => {
  const server = await useTestServer({ 'a.png': 'picture', 'b.md': '![](a.png)' });
  const options = { repoRoot: server.root, filePath: 'a.png', name: 'c.png' };
  const { fingerprint } = await previewRepositoryFileRename(options);
  const appearing = queueWrite(path.join(server.root, 'a.png'), async () => {
    await wait(100);
    await writeFile(path.join(server.root, 'c.png'), 'another');
  });
  await expect(renameRepositoryFile({ ...options, fingerprint })).rejects.toMatchObject({
    code: 'file_target_conflict',
  });
  await appearing;
  expect(await readFile(path.join(server.root, 'c.png'), 'utf8')).toBe('another');
  expect(await server.git('status', '--porcelain')).toBe('?? c.png');
});
