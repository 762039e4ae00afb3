import { expect, test } from 'vitest';
import { documentFromAddress, isDocumentLink, markdownLink, writtenLink } from './markdown-link.js';

test.each([
  ['a [b]', './x.md', String.raw`[a \[b\]](./x.md)`],
  [String.raw`a \[b\] \* c` + '\\', 'x', String.raw`[a \[b\] \* c\\](x)`],
  ['Corvus', 'https://example.org/Corvus_(bird)', '[Corvus](https://example.org/Corvus_(bird))'],
  [')(', 'https://example.org/)(', '[)(](https://example.org/%29%28)'],
])('the text %j and the address %j make one link', (text, address, link) => {
  expect(markdownLink(writtenLink(text, address))).toBe(link);
});

test.each([
  [
    'http://localhost:4317/?repo=r&file=docs/a.md#L3',
    { repo: 'r', file: 'docs/a.md', hash: '#L3' },
  ],
  ['/?file=a.MDX', { repo: '', file: 'a.MDX', hash: '' }],
  ['https://example.org/?repo=r&file=a.md', { repo: 'r', file: 'a.md', hash: '' }],
  ['https://example.org/?file=a.md', null],
  ['http://localhost:4317/?file=a.png', null],
  ['javascript:1?repo=r&file=a.md', null],
  ['http://', null],
])('the address %s names the document %j', (address, target) => {
  expect(documentFromAddress(address, 'http://localhost:4317')).toEqual(target);
});

test.each([
  ['../guide.md#setup', true],
  ['a.mdx?x', true],
  ['https://example.org/a.md', false],
  ['a.png#b.md', false],
])('%s leads to a document by its path: %s', (href, isLink) => {
  expect(isDocumentLink(href)).toBe(isLink);
});
