import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';
import { documentLinkHref, documentLinkTargetInputs } from './link-targets.js';

test.each([
  ['docs/guide/b.md', './b.md'],
  ['docs/guide/sub/c.md', './sub/c.md'],
  ['docs/other.md', '../other.md'],
  ['docs/x/y.md', '../x/y.md'],
  ['README.md', '/README.md'],
  ['docs/guide/sub/deep/d.md', '/docs/guide/sub/deep/d.md'],
  ['docs/guide/C# 中.md', './C%23%20%E4%B8%AD.md'],
])('a link from docs/guide/a.md to %s is written %s', (target, href) => {
  expect(documentLinkHref('docs/guide/a.md', target, '')).toBe(href);
});

test.each([
  ['b.md#intro', ['docs/b.md', 'b.md']],
  ['./x/../b.md', ['docs/b.md']],
  ['..\\b.md', ['b.md']],
  ['/repo/x/b.md', ['x/b.md']],
  ['/x/b.md', ['x/b.md']],
  ['a%20b.md', ['docs/a%20b.md', 'a%20b.md', 'docs/a b.md', 'a b.md']],
])('%j written in docs/a.md may mean %j', (target, paths) => {
  expect(documentLinkTargetInputs('/repo', 'docs/a.md', target, 'en')).toEqual(paths);
});

test('a link names its document by path, by an encoded path or by a copied address', async () => {
  const server = await useTestServer({
    'docs/a.md': '# A\n',
    'docs/说明 书.md': '# See [here]\n',
    'docs/Sprint #12.md': '# Sprint\n',
    'notes.txt': '',
  });
  const ask = (target: string) =>
    server.ask(`/api/link-target?${new URLSearchParams({ file: 'docs/a.md', target }).toString()}`);
  const path = 'docs/说明 书.md';
  const encoded = './%E8%AF%B4%E6%98%8E%20%E4%B9%A6.md';
  expect((await ask('说明 书.md')).json()).toEqual({
    repo: 'notes',
    path,
    title: 'See [here]',
    href: encoded,
    markdown: String.raw`[See \[here\]](${encoded})`,
  });
  expect((await ask(`${encoded}#part`)).json()).toMatchObject({ path, href: `${encoded}#part` });
  const address = `http://localhost:1/?repo=notes&file=${encodeURIComponent(path)}#L3`;
  expect((await ask(address)).json()).toMatchObject({ path, href: `${encoded}#L3` });

  const sprint = './Sprint%20%2312.md';
  expect((await ask('Sprint #12.md')).json()).toMatchObject({ href: sprint });
  expect((await ask('docs\\Sprint #12.md#L3')).json()).toMatchObject({ href: `${sprint}#L3` });

  // The page reads no file through a link of the disk.
  await symlink('a.md', join(server.root, 'docs/linked.md'));
  expect((await ask('linked.md')).json()).toMatchObject({ path: 'docs/a.md' });

  expect((await ask(address.replace('notes', 'other'))).json()).toEqual({
    error: 'Repository is not available: other',
  });
  for (const target of ['missing.md', '/notes.txt', '../../outside.md', 'https://example.org/']) {
    expect(await ask(target)).toMatchObject({ status: 404 });
  }
  expect((await ask(' ')).json()).toEqual({ error: 'Enter a target document.' });
});
