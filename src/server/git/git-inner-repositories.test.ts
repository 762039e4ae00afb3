import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { gitStatusPayload } from './git-status.js';
import { mergeRemoteChanges } from './remote/git-remote-apply.js';
import { syncSelectedFiles } from './sync/git-sync.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test('only a submodule that the user moved is published', async () => {
  const { user, colleague } = await useGitFixture();
  const repo = await user.info();
  const submodule = ['-C', 'library'];
  const addVersion = async (name: string, clone = colleague) => {
    const identity = ['-c', 'user.name=Ben', '-c', 'user.email=ben@example.org'];
    const commit = ['commit', '--quiet', '--allow-empty', '-m', name];
    await clone.git(...submodule, ...identity, ...commit);
    return clone.git(...submodule, 'rev-parse', 'HEAD');
  };
  const published = async () => {
    await user.git('fetch', '--quiet');
    return user.git('rev-parse', 'origin/main:library');
  };
  const merge = () => mergeRemoteChanges({ repo, allowLocalChanges: true });
  const sync = () => syncSelectedFiles({ repo, allChanges: true });
  await colleague.git('init', '--quiet', 'library');
  await addVersion('one');
  await colleague.publish();
  expect(await merge()).toMatchObject({ ok: true });
  await user.git('clone', '--quiet', `${colleague.root}/library`, 'library');

  const two = await addVersion('two');
  await colleague.publish();
  expect(await merge()).toMatchObject({ ok: true, mode: 'fast_forward' });
  // Git itself does list it.
  expect(await user.git('status', '--porcelain')).toBe('M library');
  expect(await gitStatusPayload({ repo })).toMatchObject({ changes: [] });
  await user.write('a.md', 'a');
  expect(await sync()).toMatchObject({ ok: true, files: ['a.md'], remainingChanges: false });
  expect(await published()).toBe(two);

  await colleague.git('pull', '--quiet');
  const three = await addVersion('three');
  await colleague.publish();
  await user.write('a.md', 'b');
  expect(await merge()).toMatchObject({ ok: true, changes: [{ path: 'a.md' }] });
  expect(await published()).toBe(three);

  const four = await addVersion('four');
  await user.git(...submodule, 'pull', '--quiet');
  expect(await sync()).toMatchObject({ ok: true, files: ['a.md', 'library'] });
  expect(await published()).toBe(four);

  await colleague.git('pull', '--quiet');
  const five = await addVersion('five');
  await colleague.publish();
  await addVersion('mine', user);
  expect(await merge()).toMatchObject({ code: 'conflict' });
  expect(await sync()).toMatchObject({ step: 'rebase remote' });
  expect(await published()).toBe(five);
  await user.git(...submodule, 'fetch', '--quiet');
  await user.git(...submodule, 'reset', '--quiet', '--hard', five);
  expect(await sync()).toMatchObject({ ok: true });

  // Most clones leave it empty.
  await rm(path.join(user.root, 'library'), { recursive: true });
  await mkdir(path.join(user.root, 'library'));
  await user.git('update-index', '--cacheinfo', `160000,${three},library`);
  await user.write('a.md', 'c');
  expect(await gitStatusPayload({ repo })).toMatchObject({ changes: [{ path: 'a.md' }] });
  expect(await sync()).toMatchObject({ ok: true, files: ['a.md'] });
  expect(await published()).toBe(five);
});
