import { expect, test } from 'vitest';
import { renderMarkdown } from './renderer.js';
import { transformDestination } from './repository-links.js';

const options = { currentFile: 'docs/guide/intro.md', currentRepo: 'r1' };

test.each([
  ['setup.md#install', '/?repo=r1&file=docs%2Fguide%2Fsetup.md#install'],
  ['setup.md?plain=1#x', '/?repo=r1&file=docs%2Fguide%2Fsetup.md#x'],
  ['../img/a%20b.png', '/raw?repo=r1&file=docs%2Fimg%2Fa+b.png'],
  ['/README.md', '/?repo=r1&file=README.md'],
  ['issue%20%2312.md', '/?repo=r1&file=docs%2Fguide%2Fissue+%2312.md'],
  ['../../../x.md', '/?repo=r1&file=..%2F..%2F..%2Fx.md'],
  ['ftp://host/a.md', '/?repo=r1&file=docs%2Fguide%2Fftp%3A%2Fhost%2Fa.md'],
  ['https://example.org/a.md', 'https://example.org/a.md'],
  ['#usage', '#usage'],
  ['50%.md', '50%.md'],
  ['/?file=notes%2Fb.md&foo=1#top', '/?file=notes%2Fb.md#top'],
  ['//host/?file=b.md', '//host/?file=b.md'],
])('a link to %s opens %s', (destination, address) => {
  expect(transformDestination(destination, options, 'link')).toBe(address);
});

test('an image is served raw whatever its name; without a current file links stay as written', () => {
  expect(transformDestination('b.MDX', { currentFile: 'a.md' }, 'asset')).toBe('/raw?file=b.MDX');
  expect(transformDestination('b.md', {}, 'link')).toBe('b.md');
});

test('links in documents are rewritten, dangerous ones stay text', () => {
  const html = renderMarkdown(
    '[a](b.md "t") [x](javascript:alert(1)) <https://example.org>',
    options,
  );
  expect(html).toContain('<a href="/?repo=r1&amp;file=docs%2Fguide%2Fb.md" title="t">a</a>');
  expect(html).toContain('[x](javascript:alert(1))');
  expect(html).toContain('<a href="https://example.org">');
});
