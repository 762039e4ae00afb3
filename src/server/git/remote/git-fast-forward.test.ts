import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { fastForward, moveBranch } from './git-fast-forward.js';
import { gitOnFullDisk } from '../testing/full-disk.js';
import { useGitFixture } from '../testing/use-git-fixture.js';

/** A clone that knows the colleague's new commit but has not merged it. */
async function behindClone(incoming: Readonly<Record<string, string>>) {
  const { user, colleague } = await useGitFixture({
    files: { 'a.md': 'one\n', 'b.md': 'one\n', '.gitignore': 'private*\n' },
  });
  for (const [file, text] of Object.entries(incoming)) await colleague.write(file, text);
  await colleague.git('add', '--force', ...Object.keys(incoming));
  const commit = await colleague.publish();
  await user.git('fetch', '--quiet');
  return { user, commit, head: await user.git('rev-parse', 'HEAD') };
}

test('branch and files move forward together, and hidden files stay hidden', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n' });
  await user.git('update-index', '--assume-unchanged', 'a.md');
  expect(await fastForward({ repoRoot: user.root, commit })).toEqual({ ok: true });
  expect(await user.git('rev-parse', 'HEAD')).toBe(commit);
  expect(await user.read('a.md')).toBe('two\n');
  await user.write('a.md', 'mine alone\n');
  expect(await user.git('status', '--porcelain')).toBe('');
});

test.each([
  ['an ignored file', 'private.md'],
  ['a file with edits', 'a.md'],
])('%s is never replaced', async (_case, file) => {
  const { user, commit, head } = await behindClone({ [file]: 'theirs\n' });
  await user.git('config', 'merge.autoStash', 'true');
  await user.write(file, 'mine\n');
  expect(await fastForward({ repoRoot: user.root, commit })).toMatchObject({ ok: false });
  expect(await user.read(file)).toBe('mine\n');
  expect(await user.git('rev-parse', 'HEAD')).toBe(head);
});

test('a hook that fails after the move does not undo it', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n' });
  await mkdir(path.join(user.root, '.git/hooks'));
  const hook = path.join(user.root, '.git/hooks/post-checkout');
  await writeFile(hook, '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  const checkout = ['checkout', '--quiet', '-B', 'main', commit];
  expect(await moveBranch({ repoRoot: user.root, commit }, checkout)).toEqual({ ok: true });
});

test('a file that Git could not remove does not come back as a new one', async () => {
  const { user, colleague } = await useGitFixture({ files: { 'old.md': 'old\n' } });
  await colleague.git('rm', '--quiet', 'old.md');
  const commit = await colleague.publish();
  await user.git('fetch', '--quiet');
  const gitRunner: GitRunner = async (cwd, args) => {
    const result = await runGitCommand(cwd, args);
    if (args[0] === 'merge') await user.write('old.md', 'old\n');
    return result;
  };
  expect(await fastForward({ repoRoot: user.root, commit, gitRunner })).toEqual({ ok: true });
  expect(await user.git('status', '--porcelain')).toBe('');
});

test('a disk that is full, or a branch that is locked, leaves everything as before', async () => {
  const { user, commit, head } = await behindClone({
    'a.md': 'two\n',
    'b.md': 'two\n'.repeat(5000),
    'c.md': 'two\n',
  });
  const options = { repoRoot: user.root, commit };
  const runner = gitOnFullDisk(8);
  const onFullDisk = { ...options, gitRunner: runner, commandRunner: runner };
  const moves = [
    () => fastForward(onFullDisk),
    () => moveBranch(onFullDisk, ['checkout', '--quiet', '-B', 'main', commit]),
    async () => {
      await user.write('.git/refs/heads/main.lock', '');
      return fastForward(options);
    },
  ];
  for (const move of moves) {
    expect(await move()).toMatchObject({ ok: false, undone: true });
    expect(await user.git('status', '--porcelain')).toBe('');
    expect(await user.git('rev-parse', 'HEAD')).toBe(head);
  }
});
