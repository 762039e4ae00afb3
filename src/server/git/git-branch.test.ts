import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import {
  fetchBranch,
  hasUpstreamBranch,
  readCheckout,
  readCurrentHead,
  remoteCommitCounts,
} from './git-branch.js';
import { runGitCommand } from './git-command.js';
import { gitOnFullDisk } from './testing/full-disk.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test('a branch has an upstream only when the origin was seen to have it', async () => {
  const { user } = await useGitFixture();
  const hasUpstream = () => hasUpstreamBranch(user, runGitCommand);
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

test('a ref that another program is moving is fetched again', async () => {
  const { user, colleague } = await useGitFixture();
  const commit = await colleague.publish();
  const lock = path.join(user.root, '.git/refs/remotes/origin/main.lock');
  await writeFile(lock, '');
  await fetchBranch(user, 'main', async (cwd, args) => {
    try {
      return await runGitCommand(cwd, args);
    } finally {
      await rm(lock, { force: true });
    }
  });
  expect(await user.git('rev-parse', 'origin/main')).toBe(commit);
});

test('a fetch that breaks off leaves nothing of what it had received', async () => {
  const { user, colleague } = await useGitFixture();
  await writeFile(path.join(colleague.root, 'film.mp4'), randomBytes(100_000));
  await colleague.publish();
  const packs = path.join(user.root, '.git/objects/pack');
  const earlier = await readdir(packs);
  await expect(fetchBranch(user, 'main', gitOnFullDisk(100))).rejects.toThrow('write error');
  expect(await readdir(packs)).toEqual(earlier);
});

test('a fetch that hears nothing leaves alone what another one receives', async () => {
  const { user } = await useGitFixture();
  const pack = path.join(user.root, '.git/objects/pack/tmp_pack_another');
  const hearNothing = async () => {
    await writeFile(pack, '');
    throw new Error('no word for 120 seconds');
  };
  await expect(fetchBranch(user, 'main', hearNothing)).rejects.toThrow('no word');
  expect(existsSync(pack)).toBe(true);
});

test('a branch is fetched where an earlier one had the name of its folder', async () => {
  const { user, colleague } = await useGitFixture();
  await colleague.git('push', '--quiet', 'origin', 'HEAD:docs');
  await user.git('fetch', '--quiet');
  await colleague.git('push', '--quiet', 'origin', ':docs', 'HEAD:docs/plan');
  await fetchBranch(user, 'docs/plan', runGitCommand);
  expect(await user.git('rev-parse', 'origin/docs/plan')).toBe(await user.git('rev-parse', 'HEAD'));
});

test('a branch may have a wide blank in its name', async () => {
  const { user } = await useGitFixture();
  await user.git('switch', '--quiet', '--create', '功能\u3000一');
  expect(await readCheckout(user, runGitCommand)).toMatchObject({ branch: '功能\u3000一' });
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
