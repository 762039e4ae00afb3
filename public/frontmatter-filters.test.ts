import { describe, expect, test } from 'vitest';
import type { FileTreeNode, TreeFile } from '../src/types/file-tree.js';
import {
  directoryMatchesTextFilter,
  fileMatchesFrontmatterFilters,
  fileTextFilterMatchDetails,
  filterFrontmatterTree,
  filterTextTree,
  normalizeFrontmatterFilters,
  normalizeFrontmatterValue,
  textFilterMatchRanges,
} from './frontmatter-filters.js';

function file(path: string, title?: string): TreeFile {
  const name = path.split('/').at(-1) ?? '';
  return { type: 'file', name, path, kind: 'markdown', ...(title ? { title } : {}) };
}

function folder(name: string, ...children: FileTreeNode[]): FileTreeNode {
  return { type: 'directory', name, children };
}

/** Folders with their content in brackets. */
function outline(nodes: readonly FileTreeNode[]): string {
  return nodes
    .map((node) => (node.type === 'file' ? node.name : `${node.name}(${outline(node.children)})`))
    .join(' ');
}

test('values are compared by their texts', () => {
  expect([true, 1.5, ' a ', undefined].map(normalizeFrontmatterValue)).toEqual([
    'true',
    '1.5',
    'a',
    '',
  ]);
});

test('one filter counts for each allowed key', () => {
  const filters = [
    { key: 'type', value: 'a' },
    { key: 'status', value: ' review ' },
    { key: 'owner', value: 'ann' },
    { key: 'type', value: 'b' },
    { key: 'status', value: ' ' },
  ];
  expect(normalizeFrontmatterFilters(filters, [' status', 'type'])).toEqual([
    { key: 'type', value: 'b' },
    { key: 'status', value: 'review' },
  ]);
  expect(normalizeFrontmatterFilters(filters)).toEqual([]);
});

test('a file must have all wanted values, in a list or alone', () => {
  const metadata = { tags: ['api', ' ui '], pinned: true };
  const matches = (...filters: [string, string][]) =>
    fileMatchesFrontmatterFilters(
      metadata,
      filters.map(([key, value]) => ({ key, value })),
      ['tags', 'pinned', 'constructor'],
    );
  expect(matches(['tags', 'ui'], ['pinned', 'true'])).toBe(true);
  expect(matches(['tags', 'ui'], ['pinned', 'false'])).toBe(false);
  expect(matches(['constructor', String(Object)])).toBe(false);
  expect(fileMatchesFrontmatterFilters(undefined, [])).toBe(true);
  expect(fileMatchesFrontmatterFilters(undefined, [{ key: 'a', value: 'b' }], ['a'])).toBe(false);
});

test('a tree keeps the matching files and the folders above them', () => {
  const tree = [
    file('constructor'),
    folder('docs', file('docs/a.md'), file('docs/b.md')),
    folder('old', file('old/c.md')),
    folder('empty'),
  ];
  const metadata = { 'docs/a.md': { type: 'note' }, 'old/c.md': { type: 'plan' } };
  const filters = [{ key: 'type', value: 'note' }];
  expect(outline(filterFrontmatterTree(tree, metadata, filters, ['type']))).toBe('docs(a.md)');
  expect(filterFrontmatterTree(tree, metadata, filters, ['status'])).toBe(tree);
});

test.each([
  ['abab', 'AB', [[0, 4]]],
  ['banana', 'an nan', [[1, 5]]],
  [
    'Quarterly revenue',
    '  revenue   quarter revenue ',
    [
      [0, 7],
      [10, 17],
    ],
  ],
  ['text', ' ', []],
])('in %j the search %j finds %j', (text, filter, ranges) => {
  expect(textFilterMatchRanges(text, filter).map(({ from, to }) => [from, to])).toEqual(ranges);
});

describe('a text search', () => {
  const metadata = { ai_snippet: 'quarterly revenue' };

  test('shows the snippet when it was needed to find the file', () => {
    const snippet = { text: 'quarterly revenue', ranges: [{ from: 10, to: 17 }] };
    expect(fileTextFilterMatchDetails(file('report.md'), metadata, 'report revenue')).toEqual({
      matches: true,
      nameMatchesAllTokens: false,
      nameRanges: [{ from: 0, to: 6 }],
      snippetMatch: snippet,
      snippetExcerpt: snippet,
    });
  });

  test('needs no snippet when name and shown title hold all words', () => {
    const titled = file('report.md', 'Revenue');
    expect(fileTextFilterMatchDetails(titled, metadata, 'report revenue').snippetMatch).toBeNull();
    const options = { showDocumentTitles: false };
    expect(
      fileTextFilterMatchDetails(titled, metadata, 'report revenue', options).snippetMatch,
    ).not.toBeNull();
  });

  test('marks nothing in a file that it does not find', () => {
    expect(fileTextFilterMatchDetails(file('report.md'), undefined, 'report revenue')).toEqual({
      matches: false,
      nameMatchesAllTokens: false,
      nameRanges: [],
      snippetMatch: null,
      snippetExcerpt: null,
    });
  });

  test.each([
    ['start', 'found '.padEnd(300, 'x')],
    ['middle', `${'é'.repeat(200)} found ${'😀'.repeat(100)}`],
    ['end', 'found'.padStart(301, '😀')],
  ])('cuts a long snippet around a match at its %s', (_place, text) => {
    const { snippetExcerpt } = fileTextFilterMatchDetails(
      file('a.md'),
      { ai_snippet: text },
      'found',
    );
    const { text: excerpt = '', ranges = [] } = snippetExcerpt ?? {};
    expect(excerpt.length).toBeLessThanOrEqual(120);
    expect(excerpt.length).toBeGreaterThan(110);
    expect(ranges.map(({ from, to }) => excerpt.slice(from, to))).toEqual(['found']);
    // This throws when a character was cut in half.
    expect(encodeURIComponent(excerpt)).toContain('found');
  });
});

test('a searched tree keeps hits, and whole folders that were found and opened', () => {
  const tree = [
    folder('api', file('api/a.md'), folder('Old API', file('api/Old API/b.md'))),
    folder('docs', file('docs/c.md', 'The API'), file('docs/d.md')),
    file('e.md'),
  ];
  const search = (filter: string, ...expandedDirectoryPaths: string[]) =>
    outline(
      filterTextTree(tree, { 'e.md': { ai_snippet: 'On apis' } }, filter, {
        expandedDirectoryPaths,
      }),
    );
  expect(search('api')).toBe('api(Old API()) docs(c.md) e.md');
  expect(search('API', '/api/')).toBe('api(a.md Old API(b.md)) docs(c.md) e.md');
  expect(search('api', 'api\\Old API')).toBe('api(Old API(b.md)) docs(c.md) e.md');
  expect(filterTextTree(tree, {}, ' ')).toBe(tree);
  const [api] = tree;
  expect(api?.type === 'directory' && directoryMatchesTextFilter(api, 'P I')).toBe(true);
});
