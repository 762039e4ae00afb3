import { mkdir, readFile, symlink } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';
import { imageAssetFilename, imageBufferFromDataUrl } from './image-assets.js';

test.each([
  ['docs/Design Notes.md', 'design-notes-20250114-093012-ba7816bf.png'],
  ['说明.md', 'image-20250114-093012-ba7816bf.png'],
])('an image pasted into %s is named %s', (document, name) => {
  const now = new Date('2025-01-14T09:30:12.345Z');
  expect(imageAssetFilename(document, Buffer.from('abc'), '.png', now)).toBe(name);
});

test('a pasted image is stored beside its document', async () => {
  const server = await useTestServer({ 'docs/a.md': '# A\n' });
  const dataUrl = `data:image/PNG;base64,${Buffer.from('picture').toString('base64')}`;
  const answer = await server.post('/api/image-assets?file=docs/a.md', { dataUrl });
  const [, file = ''] = /"path":"(docs\/_assets\/a-[^"]+\.png)"/.exec(answer.text) ?? [];
  expect(await readFile(path.join(server.root, file), 'utf8')).toBe('picture');
  const src = file.replace('docs/', '');
  expect(answer.json()).toEqual({
    path: file,
    src,
    tag: `<img src="${src}" alt="" width="760">`,
    mimeType: 'image/png',
    bytes: 7,
    branch: 'main',
    branchCreated: false,
  });
});

test.each([
  [7, 'dataUrl must be a string'],
  ['data:image/png;charset=utf-8;base64,eA==', 'Image payload must be a base64 data URL.'],
  ['data:image/png;base64,eA==\n', 'Image payload must be a base64 data URL.'],
])('%j is no image', (dataUrl, error) => {
  expect(() => imageBufferFromDataUrl(dataUrl)).toThrow(error);
});

test('an image that could hold scripts is refused before a branch is made', async () => {
  const server = await useTestServer();
  await server.git('switch', '--quiet', '--detach');
  const dataUrl = 'data:image/SVG+xml;base64,eA==';
  const answer = await server.post('/api/image-assets?locale=zh-CN', { dataUrl });
  expect(answer).toMatchObject({ status: 400 });
  expect(answer.json()).toEqual({ error: '不支持的图片类型：image/svg+xml' });
  expect(await server.git('branch', '--show-current')).toBe('');
});

test('a linked folder does not lead images out of the repository', async () => {
  const server = await useTestServer();
  await mkdir(path.join(server.root, '../elsewhere'));
  await symlink('../elsewhere', path.join(server.root, '_assets'));
  const answer = await server.post('/api/image-assets', { dataUrl: 'data:image/png;base64,eA==' });
  expect(answer).toMatchObject({ status: 500 });
});

test('nor into a folder that Git ignores', async () => {
  const server = await useTestServer({ '.gitignore': '/private/\n', 'README.md': '' });
  await mkdir(path.join(server.root, 'private'));
  await symlink('private', path.join(server.root, '_assets'));
  const answer = await server.post('/api/image-assets', { dataUrl: 'data:image/png;base64,eA==' });
  expect(answer.json()).toMatchObject({
    code: 'file_name_ignored',
    error: expect.stringContaining('pictures in private'),
  });
});
