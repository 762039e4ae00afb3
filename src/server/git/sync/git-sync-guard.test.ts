import { rm, symlink } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { normalizeSelectedFiles, pathsWithOrigins } from '../git-selection.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { createGitSyncGuard, syncStateDriftKind } from './git-sync-guard.js';

test('tells content that moved from a head that moved', async () => {
  const { user } = await useGitFixture();
  await user.write('draft.md', 'one');
  await symlink('nowhere', path.join(user.root, 'link'));
  const guard = createGitSyncGuard({ repo: user });
  const baseline = await guard.capture();
  expect(syncStateDriftKind(baseline, await guard.capture())).toBe('none');

  await user.write('draft.md', 'two');
  const edited = await guard.capture();
  expect(syncStateDriftKind(baseline, edited)).toBe('content_changed');

  await rm(path.join(user.root, 'link'));
  await symlink('elsewhere', path.join(user.root, 'link'));
  expect(syncStateDriftKind(edited, await guard.capture())).toBe('content_changed');

  await user.commit();
  expect(syncStateDriftKind(baseline, await guard.capture())).toBe('head_changed');
});

test('a capture of selected files sees only those, and where they were renamed from', async () => {
  const { user } = await useGitFixture({ files: { '[a].md': 'one\n', 'a.md': 'two\n' } });
  await user.git('mv', '[a].md', 'b.md');
  const guard = createGitSyncGuard({ repo: user });
  const capture = () => guard.capture({ files: ['b.md'] });
  const baseline = await capture();

  await user.write('a.md', 'other');
  expect(syncStateDriftKind(baseline, await capture())).toBe('none');
  await user.write('[a].md', 'restored');
  expect(syncStateDriftKind(baseline, await capture())).toBe('content_changed');
});

test('an untracked file is a change, a linked worktree is none', async () => {
  const { user } = await useGitFixture();
  const guard = createGitSyncGuard({ repo: user });
  await user.git('worktree', 'add', '--quiet', '--detach', '.worktrees/agent');
  expect(await guard.isWorktreeClean()).toBe(true);
  await user.write('draft.md', '');
  expect(await guard.isWorktreeClean()).toBe(false);
});

test('a selection keeps only paths inside the worktree, each once', () => {
  const files = [
    path.join('docs', 'a.md'),
    './docs/a.md',
    '/docs/a.md',
    '../x.md',
    'a/../b.md',
    '',
    null,
  ];
  expect(normalizeSelectedFiles([...files, '.git/config', 'sub/.git/x'])).toEqual([
    'docs/a.md',
    'sub/.git/x',
  ]);
  expect(normalizeSelectedFiles('a.md')).toEqual([]);
});

test('selecting a copy does not select the file it was copied from', () => {
  const change = { path: 'b.md', oldPath: 'a.md', status: 'copied', rawStatus: 'C ' } as const;
  expect(pathsWithOrigins(['b.md'], [change])).toEqual(['b.md']);
});
