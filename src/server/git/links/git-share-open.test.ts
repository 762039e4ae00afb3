import { expect, test } from 'vitest';
import type { GitRunner } from '../git-command.js';
import { syncSelectedFiles } from '../sync/git-sync.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { sharedFetchFailurePrompt } from './git-share-fetch-failure.js';
import {
  fastForwardSharedMain,
  inspectSharedMain,
  inspectSharedMainWithFetchRecovery,
  sharedMainWorktree,
} from './git-share-open.js';

const file = 'README.md';

test('the state says what has to happen before a shared document opens', async () => {
  const { user, colleague } = await useGitFixture({ files: { [file]: 'one\n', 'a.md': 'one\n' } });
  const rev = await user.git('rev-parse', 'HEAD');
  const inspect = (options = {}) =>
    inspectSharedMain({ repoRoot: user.root, file, rev, fetchRemote: false, ...options });

  for (const missing of ['', 'f'.repeat(40)]) {
    expect(await inspect({ rev: missing })).toEqual({ ok: false, state: 'revision_missing' });
  }
  await user.git('init', '--quiet', 'inner');
  await user.write('draft.md', 'draft\n');
  expect(await inspect()).toMatchObject({ state: 'ready', dirtyPaths: ['draft.md'] });
  expect(await inspect({ file: 'draft.md' })).toMatchObject({
    state: 'sync_required',
    targetDirty: true,
  });

  await colleague.git('mv', 'a.md', 'b.md');
  const remoteHead = await colleague.publish({ [file]: 'two\n' });
  expect(await inspect({ rev: remoteHead, fetchRemote: true })).toMatchObject({
    state: 'behind_dirty_disjoint',
    head: rev,
    remoteHead,
    incomingPaths: [file, 'a.md', 'b.md'],
  });
  await user.write(file, 'mine\n');
  expect(await inspect()).toMatchObject({ state: 'sync_required', overlappingPaths: [file] });
  await expect(fastForwardSharedMain(user.root)).rejects.toThrow('would be overwritten');
  expect(await user.read(file)).toBe('mine\n');

  await user.git('clean', '--quiet', '-ffd');
  await user.git('checkout', '--quiet', file);
  expect(await inspect()).toMatchObject({ state: 'behind_clean', dirtyPaths: [] });
  await fastForwardSharedMain(user.root);
  expect(await inspect()).toMatchObject({ state: 'ready', head: remoteHead });

  await user.commit({ 'c.md': 'mine\n' });
  expect(await inspect()).toMatchObject({ ok: false, state: 'ahead' });
  await colleague.publish({ 'b.md': 'theirs\n' });
  expect(await inspect({ fetchRemote: true })).toMatchObject({ ok: false, state: 'diverged' });
});

test('a conflict that waits for somebody keeps its marks out of what is published', async () => {
  const { user, colleague } = await useGitFixture({ files: { [file]: 'one\n' } });
  await user.write(file, 'mine\n');
  await user.git('stash', '--quiet');
  await user.publish({ [file]: 'two\n' });
  await colleague.git('pull', '--quiet');
  await colleague.publish({ 'a.md': '' });
  await expect(user.git('stash', 'pop')).rejects.toThrow();
  await user.git('fetch', '--quiet');
  await expect(fastForwardSharedMain(user.root)).rejects.toThrow('unresolved conflicts');
  expect(await user.git('status', '--porcelain')).toBe(`UU ${file}`);
});

test('a file that was renamed here and edited there can be synced by its changed paths', async () => {
  const { user, colleague } = await useGitFixture({ files: { [file]: 'one\ntwo\nthree\n' } });
  const rev = await colleague.publish({ [file]: 'one\ntwo\nTHREE\n' });
  await user.git('mv', file, 'GUIDE.md');
  const state = await inspectSharedMain({ repoRoot: user.root, file, rev });
  if (state.state !== 'sync_required') throw new Error(state.state);
  expect(state.dirtyPaths).toEqual(['GUIDE.md', file]);
  const synced = await syncSelectedFiles({ repo: await user.info(), files: state.dirtyPaths });
  expect(synced).toMatchObject({ ok: true });
  expect(await user.read('GUIDE.md')).toBe('one\ntwo\nTHREE\n');
});

test('only the primary worktree on main can show a shared document', async () => {
  const { user } = await useGitFixture();
  expect(await sharedMainWorktree(user.root)).toMatchObject({ ok: true, state: 'ready' });
  await user.git('switch', '--quiet', '--detach');
  expect(await sharedMainWorktree(user.root)).toMatchObject({
    state: 'primary_not_main',
    branch: 'detached',
  });
  const [primary] = (await sharedMainWorktree(user.root)).worktrees;
  if (!primary) throw new Error('expected a worktree');
  const readWorktrees = async () => [{ ...primary, available: false }];
  expect(await sharedMainWorktree(user.root, { readWorktrees })).toMatchObject({
    state: 'primary_missing',
  });
});

test.each([
  ['Could not resolve host: github.com', 'network_unavailable', [500]],
  ['Authentication failed', 'authentication_required', []],
])('a fetch that fails with "%s" is %s', async (stderr, commandState, expectedWaits) => {
  const gitRunner: GitRunner = async () => {
    throw Object.assign(new Error('Command failed'), { code: 128, stderr: `${stderr}\n` });
  };
  const waits: number[] = [];
  const wait = async (milliseconds: number) => waits.push(milliseconds);
  const answers = [true, false];
  const state = await inspectSharedMainWithFetchRecovery({
    repoRoot: '/notes',
    file,
    rev: 'a'.repeat(40),
    gitRunner,
    wait,
    promptFetchRetry: async () => answers.shift() ?? false,
  });
  expect(state).toEqual({ ok: false, state: 'fetch_failed', commandState, error: stderr });
  expect(answers).toEqual([]);
  expect(waits).toEqual([...expectedWaits, ...expectedWaits]);
});

test('the warning about a failed fetch gives advice and a way to try again', () => {
  const failure = { commandState: 'authentication_required', error: 'x'.repeat(300) } as const;
  expect(sharedFetchFailurePrompt(failure)).toEqual({
    type: 'warning',
    message: 'Git credentials require sign-in',
    detail: [
      "Corvane could not access the remote with this repository's current Git credentials.",
      'Sign in again with the Git credentials used by this repository, then return here and check again.',
      'The local repository was not modified.',
      `Technical information: ${'x'.repeat(240)}`,
    ].join('\n'),
    buttons: ['Check again', "Don't open now"],
    defaultId: 0,
    cancelId: 1,
    noLink: true,
  });
  expect(
    sharedFetchFailurePrompt({ commandState: 'unsupported' }, { locale: 'zh_CN' }),
  ).toMatchObject({ message: '无法获取最新 main', buttons: ['重新尝试', '暂不打开'] });
});
