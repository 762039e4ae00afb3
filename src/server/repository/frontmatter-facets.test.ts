import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { frontmatterFacetsPayload } from './frontmatter-facets.js';

/** A folder without Git, whose tree is read from the disk. */
async function folderWith(files: Readonly<Record<string, string>>): Promise<string> {
  const root = await mkdtemp(path.join(os.tmpdir(), 'corvane-facets-'));
  onTestFinished(() => rm(root, { recursive: true }));
  await mkdir(path.join(root, 'docs'));
  for (const [file, text] of Object.entries(files)) await writeFile(path.join(root, file), text);
  return root;
}

test('facets count the values of the documents', async () => {
  const rules = {
    basicFields: ['status', 'tags', 'constructor'],
    rules: [{ suggestFields: ['ai_snippet'] }],
  };
  const root = await folderWith({
    'docs/frontmatter-rules.json': JSON.stringify(rules),
    'a.md': '---\nstatus: open\ntags: [ui, api, ui]\nowner: ann\n---',
    'docs/b.mdx': '---\nstatus: open\nai_snippet: On payments\n---',
    'docs/c.md': '---\nstatus: closed\ntags: api\n---',
    'docs/late.md': `---\nstatus: open\n${'#'.repeat(16_384)}\n---`,
    'docs/none.md': '---\nowner: ann\n---',
    'docs/data.txt': '---\nstatus: open\n---',
  });
  await symlink(path.join(root, 'gone.md'), path.join(root, 'link.md'));
  expect(await frontmatterFacetsPayload(root)).toEqual({
    allowedKeys: ['status', 'tags', 'constructor'],
    files: {
      'a.md': { status: 'open', tags: ['ui', 'api', 'ui'] },
      'docs/b.mdx': { status: 'open', ai_snippet: 'On payments' },
      'docs/c.md': { status: 'closed', tags: 'api' },
    },
    facets: {
      status: [
        { value: 'open', count: 2 },
        { value: 'closed', count: 1 },
      ],
      tags: [
        { value: 'api', count: 2 },
        { value: 'ui', count: 2 },
      ],
      constructor: [],
    },
  });
});

test('a repository without rules has no facets', async () => {
  const root = await folderWith({ 'a.md': '---\nstatus: open\n---' });
  expect(await frontmatterFacetsPayload(root)).toEqual({
    allowedKeys: [],
    files: {},
    facets: {},
  });
});
