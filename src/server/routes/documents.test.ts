import { once } from 'node:events';
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import http from 'node:http';
import path from 'node:path';
import { setImmediate, setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { renderMarkdown } from '../../content/markdown/renderer.js';
import { sha256 } from '../hashes.js';
import { SALES_MANIFEST } from '../testing/sales-manifest.js';
import { useTestServer } from '../testing/test-server.js';

test('a document comes with its page, its source and the text that was committed', async () => {
  const server = await useTestServer({
    'docs/a.md': '# Title\n\nold\n',
    'docs/frontmatter-rules.json': '{"basicFields":["status"]}',
  });
  const source = '\uFEFF# Title\r\n\r\nnew 文\r\n';
  await writeFile(path.join(server.root, 'docs/a.md'), source);
  const answer = (await server.ask('/api/document?file=docs/a.md')).json();
  expect(answer).toMatchObject({
    repo: 'notes',
    branch: 'main',
    canEdit: true,
    kind: 'markdown',
    path: 'docs/a.md',
    title: 'Title',
    html: renderMarkdown(source, { currentFile: 'docs/a.md', currentRepo: 'notes' }),
    source,
    sourceHash: sha256(source),
    sourceLines: [{ number: 1 }, { number: 2 }, { number: 3, text: 'new 文' }],
    absolutePath: path.join(server.root, 'docs/a.md'),
    changeBaselineAvailable: true,
    changeBaselineSource: '# Title\n\nold\n',
    frontmatterProfile: { enabled: true, fields: [{ key: 'status', suggested: true }] },
  });
  const status = (await server.ask('/api/document-status?file=docs/a.md')).json();
  expect(answer).toMatchObject(Object(status));

  await server.git('commit', '--quiet', '--all', '--message', 'Edit');
  expect((await server.ask('/api/document?file=docs/a.md')).json()).toMatchObject({
    changeBaselineSource: source,
  });
  await writeFile(path.join(server.root, 'new.md'), 'new');
  expect((await server.ask('/api/document?file=new.md')).json()).toMatchObject({
    changeBaselineAvailable: true,
    changeBaselineSource: '',
  });
});

test('a file that another program has just emptied is read once its text is there', async () => {
  const server = await useTestServer();
  const file = path.join(server.root, 'README.md');
  await writeFile(file, '');
  const answer = server.ask('/api/document');
  await wait(100);
  await writeFile(file, 'new');
  expect((await answer).json()).toMatchObject({ source: 'new' });
});

test('other files come as text where there is some to show', async () => {
  const limit = 2 * 1024 * 1024;
  const server = await useTestServer({
    'a.json': '{"id":1}',
    'b.json': '{"id":1,}',
    'windows.json': '\uFEFF{"id":1}',
    'whole.txt': 'x'.repeat(limit),
    'long.txt': 'x'.repeat(limit + 1),
    'a.png': 'x',
  });
  const read = async (file: string) =>
    (await server.ask(`/api/document?locale=zh-CN&file=${file}`)).json();
  expect(await read('a.json')).toMatchObject({ kind: 'json', text: '{\n  "id": 1\n}\n' });
  expect(await read('windows.json')).toMatchObject({ text: '{\n  "id": 1\n}\n' });
  expect(await read('b.json')).toMatchObject({
    text: '{"id":1,}',
    parseError: 'JSON 解析失败，已按原始文本显示。',
  });
  expect(await read('whole.txt')).toMatchObject({ text: 'x'.repeat(limit), textTruncated: false });
  expect(await read('long.txt')).toMatchObject({ text: '', textTruncated: true });
  const image = await read('a.png');
  expect(image).toMatchObject({ kind: 'image', canEdit: false, title: 'a.png', size: 1 });
  expect(image).not.toHaveProperty('text');
  const status = (await server.ask('/api/document-status?file=a.png')).json();
  expect(image).toMatchObject(Object(status));
});

test('a document that is too long to draw keeps its source', async () => {
  const source = 'word '.repeat(800_001);
  const server = await useTestServer({ 'long.md': source });
  expect((await server.ask('/api/document?file=long.md')).json()).toMatchObject({
    html: '<p>This document is too long for a preview. Its source is all there.</p>',
    source,
  });
});

test('pictures within its text make no document too long to draw', async () => {
  const picture = `![Chart](data:image/png;base64,${'A'.repeat(10_000_000)})`;
  const server = await useTestServer({ 'manual.md': picture });
  const answer = (await server.ask('/api/document?file=manual.md')).json();
  expect(answer).toMatchObject({ html: expect.stringContaining('alt="Chart"') });
});

test('a missing file is told of in the reader’s language, without its place on the machine', async () => {
  const server = await useTestServer();
  await symlink('gone.md', path.join(server.root, 'nowhere.md'));
  await mkdir(path.join(server.root, 'folder.md'));
  for (const target of [
    '/api/document?file=missing.md',
    '/api/document?file=README.md/a.md',
    '/api/document?file=%00.md',
    '/api/document-status?file=folder.md',
    '/raw?file=nowhere.md',
  ]) {
    const answer = await server.ask(`${target}&locale=zh-CN`);
    expect(answer.status, target).toBe(404);
    expect(answer.json()).toMatchObject({ error: '文件或文件夹不存在。' });
  }
});

test('a save writes the whole text, and on a detached HEAD makes a branch for it first', async () => {
  const server = await useTestServer();
  await server.git('switch', '--quiet', '--detach');
  const file = path.join(server.root, 'README.md');
  const refused = [
    await server.post('/api/document', { source: 7 }),
    await server.post('/api/document?file=.git/config', { source: '' }),
    await server.ask('/api/document', { method: 'POST', body: '{"source":""}' }),
  ];
  expect(refused.map(({ status }) => status)).toEqual([400, 400, 415]);
  expect(await server.git('branch', '--show-current')).toBe('');

  const source = '\uFEFF# 新\r\n';
  const answer = await server.post('/api/document', { source });
  expect(await readFile(file, 'utf8')).toBe(source);
  const branch = await server.git('branch', '--show-current');
  expect(branch).not.toBe('');
  expect(answer.json()).toMatchObject({
    path: 'README.md',
    sourceHash: sha256(source),
    branch,
    branchCreated: true,
  });
  const again = await server.post('/api/document', { source });
  expect(again.json()).toMatchObject({ branch, branchCreated: false });
});

test('of saves at the same time one wins whole', async () => {
  const server = await useTestServer();
  const sources = ['a', 'b', 'c', 'd'].map((letter, index) => letter.repeat(10 ** (6 - index)));
  await Promise.all(sources.map((source) => server.post('/api/document', { source })));
  expect(sources).toContain(await readFile(path.join(server.root, 'README.md'), 'utf8'));
});

test('a text that stops on its way ends its save, and the next one has its turn', async () => {
  const { port, root, ...server } = await useTestServer();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const headers = { 'Content-Type': 'application/json', 'Content-Length': 100 };
  const stopped = http.request({ port, path: '/api/document', method: 'POST', headers });
  stopped.write('{"source":');
  while (vi.getTimerCount() === 0) await setImmediate();
  const next = server.post('/api/document', { source: 'next' });
  vi.advanceTimersByTime(5000);
  expect(await once(stopped, 'response')).toMatchObject([{ statusCode: 408 }]);
  expect(await next).toMatchObject({ status: 200 });
  expect(await readFile(path.join(root, 'README.md'), 'utf8')).toBe('next');
});

test('a save replaces only the text that its writer had read', async () => {
  const server = await useTestServer({ 'README.md': 'first' });
  const file = path.join(server.root, 'README.md');
  const save = (source: string, base: string) =>
    server.post('/api/document?locale=zh-CN', { source, baseHash: sha256(base) });
  expect(await save('second', 'first')).toMatchObject({ status: 200 });

  await writeFile(file, '\uFEFFa colleague wrote this');
  await server.git('switch', '--quiet', '--detach');
  const refused = await save('third', 'second');
  expect(refused.status).toBe(409);
  expect(refused.json()).toEqual({
    error: '文档已在别处修改，因此没有保存。',
    code: 'document_changed',
    source: '\uFEFFa colleague wrote this',
    sourceHash: sha256('\uFEFFa colleague wrote this'),
  });
  expect(await readFile(file, 'utf8')).toBe('\uFEFFa colleague wrote this');
  expect(await server.git('branch', '--show-current')).toBe('');

  await writeFile(file, 'third');
  expect(await save('third', 'second')).toMatchObject({ status: 200 });
  const both = await Promise.all([save('fourth', 'third'), save('fifth', 'third')]);
  expect(new Set(both.map(({ status }) => status))).toEqual(new Set([200, 409]));
});

test('a document whose file has gone comes back when its writer wants it', async () => {
  const server = await useTestServer();
  const save = (file: string, bringsBack?: boolean) =>
    server.post(`/api/document?file=${file}`, { source: 'kept', bringsBack });
  expect(await save('old/docs/plan.md')).toMatchObject({ status: 404 });
  await mkdir(path.join(server.root, 'folder.md'));
  expect(await save('folder.md', true)).toMatchObject({ status: 409 });
  expect((await save('old/docs/plan.md', true)).json()).toMatchObject({
    path: 'old/docs/plan.md',
    sourceHash: sha256('kept'),
    branch: 'main',
  });
  expect(await readFile(path.join(server.root, 'old/docs/plan.md'), 'utf8')).toBe('kept');
  for (const file of ['../plan.md', 'old/../../new/plan.md', '.git/plan.md', 'plan.sh']) {
    expect((await save(file, true)).status, file).toBeGreaterThanOrEqual(400);
  }
  expect(await server.git('status', '--short')).toBe('?? old/');
  expect(await readdir(path.dirname(server.root))).not.toContain('new');
});

test('a document in another encoding is shown, and never destroyed by a save', async () => {
  const server = await useTestServer();
  const file = path.join(server.root, 'latin.md');
  const bytes = Buffer.from('# Caf\u00e9\n', 'latin1');
  await writeFile(file, bytes);
  const answer = (await server.ask('/api/document?file=latin.md')).json();
  expect(answer).toMatchObject({ kind: 'markdown', editable: false, canEdit: false });
  expect(answer).not.toHaveProperty('source');
  const save = await server.post('/api/document?file=latin.md', { source: '# Caf\uFFFD\n' });
  expect(save.status).toBe(400);
  expect(await readFile(file)).toEqual(bytes);
});

test('a new document begins with its name, and never replaces another one', async () => {
  const server = await useTestServer();
  await server.post('/api/create-directory', { name: 'docs' });
  const body = { directory: 'docs', name: 'Plan', format: 'mdx' };
  const created = await server.post('/api/create-document', body);
  expect(created).toMatchObject({ status: 201 });
  expect(created.json()).toMatchObject({ path: 'docs/Plan.mdx', title: 'Plan', branch: 'main' });
  const folder = path.join(server.root, 'docs');
  expect(await readFile(path.join(folder, 'Plan.mdx'), 'utf8')).toBe('# Plan\n\n');
  expect(await readdir(folder)).toEqual(['Plan.mdx']);

  await server.git('switch', '--quiet', '--detach');
  const again = await server.post('/api/create-document?locale=zh-CN', body);
  expect(again).toMatchObject({ status: 409 });
  expect(again.json()).toEqual({ error: '同名文档已经存在，请换一个名称。' });
  expect(await server.git('branch', '--show-current')).toBe('');
});

test('a Markdown document becomes an MDX document under a free name only', async () => {
  const server = await useTestServer({ 'Notes.MD': 'notes', 'a.md': 'a', 'a.mdx': 'other' });
  const rename = async (file: string, extension: string) =>
    (await server.post(`/api/rename-document?file=${file}`, { extension })).json();
  expect(await rename('Notes.MD', '.mdx')).toMatchObject({ path: 'Notes.mdx', source: 'notes' });
  expect(await rename('a.md', '.mdx')).toEqual({ error: 'Target document already exists: a.mdx' });
  expect(await rename('a.md', 'mdx')).toEqual({ error: 'Only .mdx rename is supported.' });
  expect(await rename('a.mdx', '.mdx')).toEqual({
    error: 'Only .md files can be renamed to .mdx.',
  });
  expect(await readFile(path.join(server.root, 'a.mdx'), 'utf8')).toBe('other');
});

test('a dataset view of a document is answered with its component', async () => {
  const server = await useTestServer({
    'docs/report.md': '# Report\n',
    'docs/sales.dataset.json': JSON.stringify(SALES_MANIFEST),
    'docs/sales.csv': 'date,orders\n2024-01-01,5\n',
  });
  const request = {
    component: 'DataTable',
    dataset: 'sales.dataset.json',
    attributes: {},
    query: {},
    granularity: 'auto',
    granularityOptions: ['day'],
  };
  const target = '/api/dataset-query?file=docs/report.md';
  expect((await server.post(target, request)).json()).toMatchObject({
    component: 'DataTable',
    html: expect.stringContaining('<td>2024-01-01</td>'),
    meta: { sourcePath: 'docs/sales.csv' },
  });
  expect(await server.ask(target)).toMatchObject({ status: 405, text: 'Method Not Allowed' });
  const refused = await server.post(target, { ...request, granularity: 'year' });
  expect(refused.status).toBe(400);
  expect(refused.json()).toMatchObject({ code: 'dataset_request_invalid' });
});
