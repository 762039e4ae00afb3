import { expect, test } from 'vitest';
import { useTestServer } from '../testing/test-server.js';

test('the page learns its repository, with the branch that is checked out now', async () => {
  const server = await useTestServer();
  await server.git('switch', '--quiet', '-c', 'draft');
  expect((await server.ask('/api/repos')).json()).toMatchObject({
    currentRepo: 'notes',
    branch: 'draft',
    repositories: [{ id: 'notes', defaultFile: 'README.md', branch: 'draft', canEdit: true }],
  });
  await server.git('switch', '--quiet', '--detach');
  expect((await server.ask('/api/repos')).json()).toMatchObject({
    branch: '',
    repositories: [{ detached: true }],
  });
});

test('only worktrees that can be opened are listed, and a terminal’s server cannot switch', async () => {
  const server = await useTestServer();
  await server.git('worktree', 'add', '--quiet', '../feature');
  expect((await server.ask('/api/worktrees')).json()).toMatchObject({
    repository: 'notes',
    canSwitch: false,
    worktrees: [
      { name: 'notes', current: true },
      { name: 'feature', branch: 'feature' },
    ],
  });
});

test('the tree comes with what its documents can be filtered by', async () => {
  const server = await useTestServer({
    'docs/frontmatter-rules.json': JSON.stringify({ basicFields: ['domain'] }),
    'docs/a.md': '---\ndomain: sales\n---\n# A\n',
  });
  expect((await server.ask('/api/tree')).json()).toMatchObject({
    branch: 'main',
    frontmatterAllowedKeys: ['domain'],
    tree: [{ name: 'docs', children: [{ path: 'docs/a.md', title: 'A' }, {}] }],
  });
  expect((await server.ask('/api/frontmatter-facets')).json()).toMatchObject({
    repo: 'notes',
    facets: { domain: [{ value: 'sales', count: 1 }] },
  });
});
