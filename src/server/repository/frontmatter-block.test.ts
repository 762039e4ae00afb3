import { expect, test } from 'vitest';
import { frontmatterEntries, frontmatterMetadata } from './frontmatter-block.js';

test('entries are the lines that begin with a key', () => {
  const source = [
    '---',
    'title: "On: time" ',
    "tags: [api, 'ui', ]",
    'pinned: true',
    'loud: TRUE # so far',
    'quote: "Say \\"hi\\""',
    'empty: ""',
    'owners:',
    '  - ann: 1',
    '- item',
    '# note: 2',
    'year:2024',
    'none: []',
    '---',
    'body: 1',
  ].join('\r\n');
  expect(frontmatterEntries(source).map(({ key, value }) => [key, value])).toEqual([
    ['title', 'On: time'],
    ['tags', ['api', 'ui']],
    ['pinned', true],
    ['loud', 'TRUE'],
    ['quote', 'Say "hi"'],
    ['empty', undefined],
    ['owners', undefined],
    ['year', '2024'],
    ['none', []],
  ]);
});

test.each([
  ['a byte-order mark', '\uFEFF---\na: 1\n---'],
  ['a blank line first', '\n---\na: 1\n---'],
  ['no closing line', '---\na: 1\n--- \n----'],
  ['an empty block', '---\n---\na: 1\n---'],
])('%s leaves no block', (_name, source) => {
  expect(frontmatterEntries(source)).toEqual([]);
});

test('metadata holds the last value of each wanted key', () => {
  const source = '---\nstatus: open\nowner: ann\nstatus: closed\n__proto__: x\n---';
  const metadata = frontmatterMetadata(
    frontmatterEntries(source),
    new Set(['status', '__proto__', 'type']),
  );
  expect(Object.entries(metadata)).toEqual([
    ['status', 'closed'],
    ['__proto__', 'x'],
  ]);
});
