import { mkdir, mkdtemp, rename, rm, symlink, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { frontmatterDocumentProfile } from './frontmatter-profile.js';
import { frontmatterFilterProfile } from './frontmatter-rules.js';

let root: string;

beforeAll(async () => {
  root = await mkdtemp(path.join(os.tmpdir(), 'corvane-frontmatter-'));
});
afterAll(() => rm(root, { recursive: true }));

async function writeRules(rules: unknown): Promise<void> {
  await mkdir(path.join(root, 'docs'), { recursive: true });
  const text = typeof rules === 'string' ? rules : JSON.stringify(rules);
  await writeFile(path.join(root, 'docs/frontmatter-rules.json'), text);
}

/** The fields as lines: key, type, "?" when suggested, "=" the inferred value, the values. */
async function fieldLines(file: string, source = ''): Promise<string[]> {
  const { fields } = await frontmatterDocumentProfile(root, file, source);
  return fields.map(
    ({ key, type, suggested, inferredValue, values }) =>
      `${key} ${type}${suggested ? '?' : ''}${inferredValue && ` =${inferredValue}`}${values.map((value) => ` ${value}`).join('')}`,
  );
}

test('filter keys come from everything that lists values, unless they hold texts or dates', async () => {
  await writeRules({
    basicFields: ['title', 'status', 'owner_date', 'Last_Updated', 'no key', 5],
    domains: 'none',
    types: [],
    fieldValues: { area: ['x'], status: 1 },
    typeRequiredFields: { note: ['ai_snippet', 'reviewer'] },
    rules: [{ allowValues: { team: [] }, infer: { domain: 'x' }, suggestFields: ['extra'] }, null],
  });
  expect(await frontmatterFilterProfile(root)).toEqual({
    hasRules: true,
    allowedKeys: ['status', '5', 'type', 'area', 'team', 'domain'],
    searchKeys: ['ai_snippet'],
  });
});

test.each([
  ['{"basicFields": ["status"],}', false],
  ['\uFEFF{}', false],
  ['null', false],
  ['0', false],
  ['[]', true],
])('rules written as %j count: %j', async (text, hasRules) => {
  await writeRules(text);
  expect(await frontmatterFilterProfile(root)).toEqual({
    hasRules,
    allowedKeys: [],
    searchKeys: [],
  });
  expect(await frontmatterDocumentProfile(root, 'a.md')).toEqual({ enabled: hasRules, fields: [] });
});

test.each([
  ['/dev/zero', false],
  ['.', false],
  ['shared-rules.json', true],
])('a link to %s in place of the rules is followed: %j', async (target, hasRules) => {
  await writeRules({});
  const file = path.join(root, 'docs/frontmatter-rules.json');
  await rename(file, path.join(root, 'docs/shared-rules.json'));
  await symlink(target, file);
  expect(await frontmatterFilterProfile(root)).toMatchObject({ hasRules });
  await rm(file);
});

test('a document gets its suggested fields first, then those with values', async () => {
  await writeRules({
    basicFields: ['title', 'status'],
    types: ['decision', 'note'],
    rules: [
      { paths: ['docs/**'], infer: { domain: 'firstBusinessSegment' }, suggestFields: ['owner'] },
    ],
  });
  expect(await fieldLines('docs/payments/api.md', '---\ntitle: API\npinned: true\n---')).toEqual([
    'owner text?',
    'status text?',
    'title text?',
    'domain enum =payments',
    'pinned boolean true false',
    'type enum decision note',
  ]);
  expect(await fieldLines('api.md')).toEqual([
    'status text?',
    'title text?',
    'type enum decision note',
    'domain enum',
    'owner text',
  ]);
});

test('all rules add their values; only those for the path suggest and infer', async () => {
  await writeRules({
    fieldValues: { state: ['open', '', 'open'], flag: [true, false], due_date: 5 },
    typeRequiredFields: { note: ['created'], plan: 'no list' },
    rules: [
      {
        paths: ['**'],
        excludePaths: ['old/*'],
        infer: { area: 'firstSegment', part: 'secondSegment' },
      },
      { paths: ['docs/*'], infer: { area: 'documents', part: 7 } },
      { paths: [1], allowValues: { state: ['closed'] }, infer: { area: 'never' } },
    ],
  });
  const others = ['created date', 'due_date date'];
  const choices = ['flag boolean true false', 'state enum open closed'];
  expect(await fieldLines('docs/a.md')).toEqual([
    'area text =documents',
    choices[0],
    'part text =a.md',
    choices[1],
    ...others,
  ]);
  expect(await fieldLines('a.md')).toEqual(['area text =a.md', ...choices, ...others, 'part text']);
  expect(await fieldLines('old/a.md')).toEqual([...choices, 'area text', ...others, 'part text']);
});

test('folders that only sort documents are no business of theirs', async () => {
  await writeRules({ rules: [{ paths: ['**'], infer: { area: 'firstBusinessSegment' } }] });
  expect(await fieldLines('docs/tools/x.md')).toEqual(['area text =x.md']);
  expect(await fieldLines('docs')).toEqual(['area text =docs']);
});

test('without a rules file, also without its folder, profiles are off', async () => {
  await rm(path.join(root, 'docs'), { recursive: true });
  await writeFile(path.join(root, 'docs'), 'a file');
  expect(await frontmatterDocumentProfile(root, 'a.md', '---\na: 1\n---')).toEqual({
    enabled: false,
    fields: [],
  });
  await rm(path.join(root, 'docs'));
});
