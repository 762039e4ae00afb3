import { expect, test } from 'vitest';
import { hasUpstreamBranch, readCurrentHead, remoteCommitCounts } from './git-branch.js';
import { runGitCommand } from './git-command.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test('a branch has an upstream only when the origin was seen to have it', async () => {
  const { user } = await useGitFixture();
  const hasUpstream = () => hasUpstreamBranch({ repo: user }, runGitCommand);
  expect(await hasUpstream()).toBe(true);

  await user.git('switch', '--quiet', '--create', 'draft');
  expect(await hasUpstream()).toBe(false);

  await user.git('config', 'branch.draft.remote', 'origin');
  await user.git('config', 'branch.draft.merge', 'refs/heads/draft');
  expect(await hasUpstream()).toBe(false);

  await user.git('config', 'remote.origin.fetch', '+refs/heads/main:refs/remotes/origin/main');
  expect(await hasUpstream()).toBe(true);

  await user.git('switch', '--quiet', '--detach');
  await expect(hasUpstream()).rejects.toMatchObject({ step: 'preflight', code: 128 });
});

test('output that Git never prints is refused', async () => {
  const printing = (stdout: string) => () => Promise.resolve({ stdout, stderr: '' });
  const head = 'A'.repeat(64);
  expect(await readCurrentHead({ root: '' }, printing(` ${head}\n`))).toBe(head);
  await expect(readCurrentHead({ root: '' }, printing('abc'))).rejects.toMatchObject({
    step: 'sync guard',
    message: 'git rev-parse --verify HEAD returned an invalid commit id.',
  });
  expect(remoteCommitCounts('3\t0\n')).toEqual({ ahead: 3, behind: 0 });
  expect(() => remoteCommitCounts('3')).toThrow('invalid ahead and behind counts');
});
