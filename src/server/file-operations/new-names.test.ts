import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { gitStatusPayload } from '../git/git-status.js';
import { hideFiles } from '../git/hidden-files.js';
import { type TestServer, useTestServer } from '../testing/test-server.js';

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

async function rename(server: TestServer, file: string, name: string) {
  const request = { path: file, name };
  const preview = await server.post('/api/rename-file', request);
  if (preview.status !== 200) return preview.json();
  const { fingerprint } = JSON.parse(preview.text);
  return (await server.post('/api/rename-file', { ...request, fingerprint })).json();
}

const asMdx = (server: TestServer, file: string) =>
  server.post(`/api/rename-document?file=${file}`, { extension: '.mdx' });

async function unpublished({ root }: TestServer): Promise<string[]> {
  const { changes } = await gitStatusPayload({ repo: { id: '', root, branch: 'main' } });
  return changes.map((change) => change.path);
}

test('a private document stays private under each name, with the pictures in it', async () => {
  const server = await useTestServer({
    '.gitignore': '*.own.md\n!secret.md\n',
    'a.md': 'a',
    'gone.md': '',
  });
  const write = (file: string) => writeFile(path.join(server.root, file), 'never publish this');
  await hideFiles(server.root, ['secret.md']);
  await server.git('update-index', '--skip-worktree', 'a.md');
  for (const file of ['secret.md', 'plan.own.md', 'diary.own.md', 'a.md']) await write(file);

  await server.post('/api/image-assets?file=secret.md', { dataUrl: PIXEL });
  await rename(server, 'secret.md', 'still secret.md');
  await rename(server, 'plan.own.md', 'plan.md');
  await rename(server, 'a.md', 'b.md');
  expect((await asMdx(server, 'diary.own.md')).status).toBe(200);
  for (const file of ['still secret.md', 'plan.md', 'b.md', 'diary.own.mdx']) {
    expect(await readFile(path.join(server.root, file), 'utf8'), file).toBe('never publish this');
  }
  expect(await unpublished(server)).toEqual([]);

  await rm(path.join(server.root, 'gone.md'));
  expect(await rename(server, 'plan.md', 'gone.md')).toMatchObject({
    code: 'file_target_conflict',
  });
});

test('what is meant for others takes no name that Git ignores', async () => {
  const server = await useTestServer({
    '.gitignore': 'drafts*\n!/data/\n_assets/\n',
    'plan.md': '',
    'drafts.md': '',
    'data/a.md': '',
  });
  await hideFiles(server.root, ['data/']);
  await mkdir(path.join(server.root, 'drafts'));
  const refusals = [
    await rename(server, 'plan.md', 'drafts of the plan.md'),
    await rename(server, 'data/a.md', 'b.md'),
    (await server.post('/api/create-document', { name: 'drafts 2' })).json(),
    (await server.post('/api/create-document', { directory: 'drafts', name: 'a' })).json(),
    (await server.post('/api/create-document', { directory: 'data', name: 'b' })).json(),
    (await server.post('/api/image-assets?file=plan.md', { dataUrl: PIXEL })).json(),
  ];
  for (const refusal of refusals) expect(refusal).toMatchObject({ code: 'file_name_ignored' });
  expect(refusals[0]).toMatchObject({ error: expect.stringContaining('drafts of the plan.md') });
  expect(refusals[5]).toMatchObject({ error: expect.stringContaining('pictures in _assets') });
  const folder = { parentPath: 'data', name: 'new' };
  expect((await server.post('/api/create-directory', folder)).json()).toMatchObject({
    code: 'folder_marker_ignored',
  });
  // Git has this file, whatever its rules say.
  expect(await rename(server, 'drafts.md', 'plans.md')).toMatchObject({ targetPath: 'plans.md' });
  expect(await rename(server, 'plans.md', 'drafts.md')).toMatchObject({ targetPath: 'drafts.md' });
  expect(await unpublished(server)).toEqual([]);
});
