import { spawnSync } from 'node:child_process';
import { mkdir, readdir, rename } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type GitRunner, runGitCommand } from '../git-command.js';
import { mergeRemoteChanges } from '../remote/git-remote-apply.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { settleInterruptedMoves } from './interrupted-moves.js';
import { findMoves } from './move-journal.js';

const text = 'one\ntwo\nthree\n';

test.each([
  ['before', 'takes it back', 'M plan.md'],
  ['after', 'finishes it', 'M plan.md'],
] as const)('a merge killed %s its branch moved: the next look %s', async (moment, _, status) => {
  const { user, colleague } = await useGitFixture({
    files: { 'plan.md': text, 'gone/old.md': text, 'other.md': text },
  });
  await colleague.git('rm', '--quiet', 'gone/old.md');
  const theirs = text.replace('three', 'THREE');
  const remote = await colleague.publish({ 'plan.md': theirs, 'other.md': theirs, 'new.md': '' });
  const mine = text.replace('one', 'ONE');
  await user.write('plan.md', mine);
  const head = await user.git('rev-parse', 'HEAD');

  // The worktree is taken away from the merge as a killed process would leave it.
  const left = `${user.root} left`;
  const gitRunner: GitRunner = async (cwd, args) => {
    if (!args.includes('Corvane merged remote changes')) return runGitCommand(cwd, args);
    if (moment === 'after') await runGitCommand(cwd, args);
    await rename(user.root, left);
    throw new Error('killed');
  };
  const repo = await user.info();
  await mergeRemoteChanges({ repo, allowLocalChanges: true, gitRunner });
  await rename(left, user.root);
  expect(await readdir(path.join(user.root, '.git'))).toContain('index.lock');
  await user.write('other.md', 'saved since\n');

  await settleInterruptedMoves(user.root);
  const isDone = moment === 'after';
  expect(await user.git('rev-parse', 'HEAD')).toBe(isDone ? remote : head);
  expect(await user.git('status', '--porcelain')).toBe(`M other.md\n ${status}`);
  expect(await user.read('plan.md')).toBe(isDone ? mine.replace('three', 'THREE') : mine);
  expect(await user.read('other.md')).toBe('saved since\n');
  expect(await user.git('for-each-ref', 'refs/corvane')).toBe('');
  expect(await readdir(path.join(user.root, '.git/corvane-moves'))).toEqual([]);
});

test('a move is left alone while its process runs, and settled once that was killed', async () => {
  const { user } = await useGitFixture();
  const gitFolder = path.join(user.root, '.git');
  const killed = spawnSync(process.execPath, ['--version']).pid;
  const [underWay, abandoned] = [process.ppid, killed].map((owner) =>
    path.join(gitFolder, `corvane-moves/move-${owner}-x`),
  );
  for (const folder of [underWay, abandoned]) await mkdir(String(folder), { recursive: true });
  expect(await findMoves(gitFolder)).toEqual({ underWay: [underWay], abandoned: [abandoned] });
});
