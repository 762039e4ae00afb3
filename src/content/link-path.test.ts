import { expect, test } from 'vitest';
import { encodeLinkPath, resolveLinkPath, resolveRelativeRepoLink } from './link-path.js';

test.each([
  ['docs/a.md', '../b.md#top', 'b.md#top'],
  ['docs/a.md', '/c d.md', 'c%20d.md'],
  ['docs/a.md', './img//x.png?raw=1', 'docs/img/x.png?raw=1'],
  ['a.md', '../x.md', '../x.md'],
  ['a.md', '#here', '#here'],
  ['a.md', '?file=b.md', '?file=b.md'],
  ['a.md', ' HTTPS://example.org', ' HTTPS://example.org'],
  ['a.md', '100%.md', '100%.md'],
  ['a.md', 'sub/', 'sub'],
])('in %s the link %s is %s from the root', (source, destination, resolved) => {
  expect(resolveRelativeRepoLink(source, destination)).toBe(resolved);
});

test('a link to a folder keeps its slash on request', () => {
  expect(resolveRelativeRepoLink('a.md', 'sub/', { keepTrailingSlash: true })).toBe('sub/');
});

test.each(['issue #12.md', 'why?.md', 'a(1).md', '中文 %.md', 'a&b=c;d.md', 'R&amp;D.md'])(
  'the name %s survives being written into a link and read back',
  (name) => {
    const written = encodeLinkPath(`docs/${name}`);
    expect(written).not.toMatch(/[#?() ]|&\w+;/);
    expect(resolveLinkPath('a.md', `${written}?x#y`)).toEqual({
      path: `docs/${name}`,
      suffix: '?x#y',
    });
  },
);
