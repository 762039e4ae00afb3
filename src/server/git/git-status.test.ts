import { expect, test } from 'vitest';
import { gitStatusPayload, repositoryChangesFromPorcelain } from './git-status.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test.each([
  ['?? notes/a b.md\0', { path: 'notes/a b.md', status: 'untracked', rawStatus: '??' }],
  [
    'RM new.md\0old.md\0',
    { path: 'new.md', oldPath: 'old.md', status: 'renamed', rawStatus: 'RM' },
  ],
  ['C  copy.md\0a.md\0', { path: 'copy.md', oldPath: 'a.md', status: 'copied', rawStatus: 'C ' }],
  ['AD a.md\0', { path: 'a.md', status: 'deleted', rawStatus: 'AD' }],
  ['UU a.md\0', { path: 'a.md', status: 'modified', rawStatus: 'UU' }],
  [' M ./docs/a.md\0', { path: 'docs/a.md', status: 'modified', rawStatus: ' M' }],
])('reads %j', (output, change) => {
  expect(repositoryChangesFromPorcelain(output)).toEqual([change]);
});

test('lists the changes of a worktree, but no repository inside it', async () => {
  const { user } = await useGitFixture({ files: { 'old.md': 'one\n', 'gone.md': 'two\n' } });
  await user.git('mv', 'old.md', 'new.md');
  await user.git('rm', '--quiet', 'gone.md');
  await user.write('drafts/ä "1".md', 'three');
  await user.git('worktree', 'add', '--quiet', '--detach', '.worktrees/agent');

  const repo = await user.info();
  const { branch, changes } = await gitStatusPayload({ repo });
  expect(branch).toBe('main');
  expect(changes.map(({ path, oldPath, status }) => [path, oldPath, status])).toEqual([
    ['gone.md', undefined, 'deleted'],
    ['new.md', 'old.md', 'renamed'],
    ['drafts/ä "1".md', undefined, 'untracked'],
  ]);
});
