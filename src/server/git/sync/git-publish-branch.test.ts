import { expect, test } from 'vitest';
import type { PublicationConsent } from '../../../types/git.js';
import { runGitCommand } from '../git-command.js';
import type { TestClone } from '../testing/git-fixture.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { publishCurrentBranch } from './git-publish-branch.js';
import { syncSelectedFiles } from './git-sync.js';

/** Publishes the branch, and counts the pushes it took. */
async function publish(clone: TestClone, consent: PublicationConsent = {}) {
  let pushes = 0;
  const result = await publishCurrentBranch({
    repo: await clone.info(),
    files: ['./a.md'],
    ...consent,
    gitRunner: (cwd, args) => {
      if (args.includes('push')) pushes += 1;
      return runGitCommand(cwd, args);
    },
  });
  return { result, pushes };
}

test('pushes only what the remote lacks', async () => {
  const { user, colleague } = await useGitFixture();
  const head = await user.commit({ 'a.md': 'a' });
  const published = {
    ok: true,
    repo: 'notes',
    branch: 'main',
    files: ['a.md'],
    publishedHead: head,
  };
  expect(await publish(user)).toEqual({ result: published, pushes: 1 });
  expect(await publish(user)).toEqual({ result: published, pushes: 0 });

  await colleague.git('pull', '--quiet');
  await colleague.publish({ 'b.md': 'b' });
  expect(await publish(user)).toEqual({ result: published, pushes: 0 });
});

test('a new branch gets its upstream, and waits for whoever is to be asked first', async () => {
  const { user } = await useGitFixture();
  await user.git('switch', '--quiet', '--create', 'draft');
  const question = { newBranch: { name: 'draft', commits: 0 } };
  const asking = { createsBranch: false };
  expect(await publish(user, asking)).toMatchObject({ result: question, pushes: 0 });
  expect(await publish(user)).toMatchObject({ result: { ok: true }, pushes: 1 });
  expect(await user.git('rev-parse', '--abbrev-ref', '@{upstream}')).toBe('origin/draft');
});

test('a branch switched meanwhile is not published in place of the other', async () => {
  const { user } = await useGitFixture();
  const result = await publishCurrentBranch({
    repo: await user.info(),
    gitRunner: async (cwd, args) => {
      const output = await runGitCommand(cwd, args);
      if (args[0] === 'status') {
        await user.git('switch', '--quiet', '--create', 'private');
        await user.commit();
      }
      return output;
    },
  });
  expect(result).toMatchObject({ ok: false, step: 'head changed' });
  expect(await user.git('ls-remote', 'origin', 'main')).toContain(
    await user.git('rev-parse', 'main'),
  );
});

test('refuses uncommitted changes, then diverged histories', async () => {
  const { user, colleague } = await useGitFixture();
  await colleague.publish({ 'b.md': 'b' });
  await user.write('a.md', 'a');
  expect((await publish(user)).result).toMatchObject({
    ok: false,
    step: 'validate',
    error: expect.stringContaining('still uncommitted local changes'),
  });
  await user.commit();
  expect(await publish(user)).toMatchObject({
    result: { ok: false, step: 'compare remote', error: expect.stringMatching(/publishing\.$/) },
    pushes: 0,
  });
});

test('the commit of a sync that lost a race is published on top of what came first', async () => {
  const { user, colleague } = await useGitFixture();
  await user.write('a.md', 'mine');
  const commandRunner: typeof runGitCommand = async (cwd, args, options) => {
    if (args.includes('commit')) await colleague.publish({ 'b.md': 'theirs' }, 'Theirs');
    return runGitCommand(cwd, args, options);
  };
  const repo = await user.info();
  const lost = await syncSelectedFiles({ repo, allChanges: true, note: 'Mine', commandRunner });
  expect(lost).toMatchObject({ ok: false, step: 'push' });
  expect(await publish(user)).toMatchObject({ result: { ok: true }, pushes: 1 });
  expect(await user.git('log', '--format=%s', 'origin/main')).toBe('Mine\nTheirs\nBegin');
});

test('what is saved during the publication of earlier syncs is not published with them', async () => {
  const { user } = await useGitFixture();
  const repo = await user.info();
  const refuse: typeof runGitCommand = async (cwd, args, options) => {
    if (args.includes('push')) throw new Error('refused');
    return runGitCommand(cwd, args, options);
  };
  for (const file of ['a.md', 'b.md']) {
    await user.write(file, 'mine');
    const sync = syncSelectedFiles({ repo, allChanges: true, gitRunner: refuse });
    expect(await sync).toMatchObject({ step: 'push' });
  }
  const gitRunner: typeof runGitCommand = async (cwd, args, options) => {
    if (args.includes('fetch')) await user.write('draft.md', '');
    return runGitCommand(cwd, args, options);
  };
  expect(await publishCurrentBranch({ repo, gitRunner })).toMatchObject({ ok: true });
  expect(await user.git('ls-tree', '--name-only', 'origin/main')).not.toContain('draft.md');
});
