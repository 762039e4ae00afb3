import { createServer } from 'node:http';
import { expect, onTestFinished, test } from 'vitest';
import { listenWithFallback } from '../../http/listen.js';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { inspectRemoteSync } from './git-remote-sync.js';

const now = () => new Date('2025-01-02T03:04:05Z');

test('a branch behind its remote names every path that would change', async () => {
  const { user, colleague } = await useGitFixture({ files: { 'old.md': 'text\n', 'a.md': 'a\n' } });
  await colleague.git('mv', 'old.md', 'new.md');
  const remoteCommit = await colleague.publish();
  await user.git('mv', 'a.md', 'b.md');
  // A clone of one branch remembers no other by itself.
  await user.git('config', 'remote.origin.fetch', '+refs/heads/none:refs/remotes/origin/none');

  const repo = await user.info();
  expect(await inspectRemoteSync({ repo, refresh: false, now })).toMatchObject({ behind: 0 });
  expect(await inspectRemoteSync({ repo, now })).toEqual({
    ok: true,
    repo: 'notes',
    branch: 'main',
    checkedAt: '2025-01-02T03:04:05.000Z',
    head: await user.git('rev-parse', 'HEAD'),
    remoteCommit,
    remoteRef: 'refs/remotes/origin/main',
    ahead: 0,
    behind: 1,
    state: 'remote_ahead',
    localChangeCount: 1,
    incomingFiles: ['new.md', 'old.md'],
    incomingCount: 2,
  });
});

test('commits on one side or both give the state', async () => {
  const { user, colleague } = await useGitFixture();
  const repo = await user.info();
  const state = async () => (await inspectRemoteSync({ repo })).state;
  expect(await state()).toBe('current');
  await user.commit({ 'mine.md': '' });
  expect(await state()).toBe('local_ahead');
  await colleague.publish({ 'theirs.md': '' });
  expect(await state()).toBe('diverged');
});

test('a check that cannot be made says why', async () => {
  const { user } = await useGitFixture();
  const repo = await user.info();
  const noGit: GitRunner = async () => {
    throw new Error('Git ran');
  };
  expect(
    await inspectRemoteSync({ repo: { ...repo, branch: '' }, gitRunner: noGit }),
  ).toMatchObject({
    ok: false,
    code: 'no_branch',
    state: 'unavailable',
    behind: 0,
    incomingFiles: [],
  });
  await user.commit({ 'new.md': '' });
  for (const refresh of [true, false]) {
    expect(await inspectRemoteSync({ repo: { ...repo, branch: 'new' }, refresh })).toMatchObject({
      code: 'no_remote_branch',
      error: 'Remote branch origin/new does not exist yet.',
      ahead: 1,
    });
  }
  expect(await inspectRemoteSync({ repo, gitRunner: noGit, locale: 'zh-CN' })).toMatchObject({
    code: 'check_failed',
    error: 'Git ran',
  });
  await user.git('remote', 'remove', 'origin');
  expect(await inspectRemoteSync({ repo })).toMatchObject({
    code: 'check_failed',
    error: 'Git remote `origin` is not configured.',
  });
});

test('a remote that takes the connection and says nothing counts as out of reach', async () => {
  const { user } = await useGitFixture();
  const listener = createServer();
  onTestFinished(() => void listener.close());
  const port = await listenWithFallback(listener, 0);
  await user.git('remote', 'set-url', 'origin', `http://127.0.0.1:${port}/notes.git`);
  const inHaste: GitRunner = (cwd, args) =>
    runGitCommand(
      cwd,
      args.map((arg) => arg.replace('Time=60', 'Time=1')),
    );
  expect(await inspectRemoteSync({ repo: await user.info(), gitRunner: inHaste })).toMatchObject({
    state: 'unavailable',
    error: expect.stringMatching(/^The network or Git remote is temporarily unavailable/),
  });
});
