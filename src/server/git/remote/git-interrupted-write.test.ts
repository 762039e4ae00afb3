import { link, rm } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { isWritten, settleInterruptedWrite } from './git-interrupted-write.js';
import { useGitFixture } from '../testing/use-git-fixture.js';

const text = 'one\ntwo\nthree\n';

/** A worktree in which Git wrote some files of the next commit, then stopped. */
async function interruptedWorktree() {
  const { user } = await useGitFixture({
    files: {
      'done.md': text,
      'cut.md': text,
      'missing.md': text,
      'deleted.md': text,
      'x.md': text,
    },
  });
  const before = await user.git('rev-parse', 'HEAD');
  await rm(path.join(user.root, 'deleted.md'));
  const after = await user.commit({
    'done.md': `${text}four\n`,
    'cut.md': `uno\n${text}`,
    'missing.md': 'new\n',
    'new folder/[1].md': 'new\n',
  });
  await user.git('reset', '--quiet', before);
  await user.write('cut.md', 'uno\non');
  await rm(path.join(user.root, 'missing.md'));
  return { user, write: { repoRoot: user.root, wanted: before, other: after } };
}

test('what Git wrote, cut off or removed is as before', async () => {
  const { user, write } = await interruptedWorktree();
  await user.write('x.md', 'saved by somebody\n');
  expect(await settleInterruptedWrite(write)).toEqual([]);
  expect(await user.git('status', '--porcelain')).toBe('M x.md');
});

test('what somebody saved meanwhile stays, and is told', async () => {
  const { user, write } = await interruptedWorktree();
  await user.write('cut.md', 'saved by somebody\n');
  await user.write('deleted.md', 'saved again\n');
  expect(await settleInterruptedWrite(write)).toEqual(['cut.md', 'deleted.md']);
  expect(await user.git('status', '--porcelain')).toBe('M cut.md\n M deleted.md');
  expect(await user.read('cut.md')).toBe('saved by somebody\n');
});

test('a file whose name only changed its letter case is not removed', async () => {
  const { user } = await useGitFixture({ files: { 'PLAN.md': text } });
  const other = await user.git('rev-parse', 'HEAD');
  await user.git('mv', 'PLAN.md', 'plan.md');
  const wanted = await user.commit();
  // Where letter case does not count, both names find the same file.
  await link(path.join(user.root, 'plan.md'), path.join(user.root, 'PLAN.md')).catch(() => {});
  expect(await isWritten({ repoRoot: user.root, wanted, other })).toBe(true);
  await settleInterruptedWrite({ repoRoot: user.root, wanted, other });
  expect(await user.read('PLAN.md')).toBe(text);
});
