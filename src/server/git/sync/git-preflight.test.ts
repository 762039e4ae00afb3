import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { runGitCommand } from '../git-command.js';
import type { TestClone } from '../testing/git-fixture.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { preflightGitSync } from './git-preflight.js';

const preflight = (repo: TestClone, locale = 'en') =>
  preflightGitSync({ repo, locale }, runGitCommand);

test('answers who syncs, and where to', async () => {
  const { user, originRoot } = await useGitFixture();
  expect(await preflight(user)).toEqual({
    name: 'Ann',
    email: 'someone@example.org',
    origin: originRoot,
  });
});

test('says what is not set up, in this order', async () => {
  const { user } = await useGitFixture();
  await user.git('remote', 'remove', 'origin');
  await expect(preflight(user, 'zh')).rejects.toMatchObject({
    step: 'preflight',
    message: expect.stringContaining('尚未配置 Git 远端'),
  });
  await user.git('config', '--unset', 'user.email');
  await expect(preflight(user)).rejects.toThrow('Git user.email is not configured.');
});

test('stops for conflicts, then for an operation that waits for the user', async () => {
  const { user } = await useGitFixture();
  await user.git('switch', '--quiet', '--create', 'other');
  await user.commit({ 'README.md': 'theirs' });
  await user.git('switch', '--quiet', 'main');
  await user.commit({ 'README.md': 'ours', MERGE_HEAD: 'only a document' });
  await expect(user.git('merge', 'other')).rejects.toThrow();
  await expect(preflight(user)).rejects.toThrow('unresolved conflicts');

  await user.git('add', '--all');
  await mkdir(path.join(user.root, '.git/rebase-merge'));
  await mkdir(path.join(user.root, '.git/rebase-apply'));
  await expect(preflight(user)).rejects.toMatchObject({
    step: 'preflight',
    message: expect.stringContaining('A merge / rebase operation'),
  });
});
