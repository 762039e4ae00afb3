import { rm } from 'node:fs/promises';
import path from 'node:path';
import { describe, expect, test } from 'vitest';
import {
  createImmutableGitSnapshot,
  createImmutableGitTree,
  parseGitOid,
  rebaseImmutableGitSnapshot,
} from './git-immutable-snapshot.js';
import { useGitFixture } from './testing/use-git-fixture.js';

async function startSnapshot() {
  const { user, folder } = await useGitFixture({
    files: { 'plan.md': 'one\ntwo\nthree\nfour\n', 'old.md': 'old\n', '.gitignore': '*.log\n' },
  });
  return { user, repoRoot: user.root, indexPath: path.join(folder, 'private.index') };
}

test('a snapshot holds every local change and leaves index, branch and files alone', async () => {
  const { user, repoRoot, indexPath } = await startSnapshot();
  await user.write('plan.md', 'staged\n');
  await user.git('add', 'plan.md');
  await user.write('plan.md', 'staged and edited\n');
  await user.write('new [1].md', 'new\n');
  await user.write('debug.log', 'ignored\n');
  await rm(path.join(repoRoot, 'old.md'));
  const status = await user.git('status', '--porcelain');
  const head = await user.git('rev-parse', 'HEAD');

  const snapshot = await createImmutableGitSnapshot({ repoRoot, indexPath });

  expect(await user.git('ls-tree', '-r', '--name-only', snapshot.tree)).toBe(
    '.gitignore\nnew [1].md\nplan.md',
  );
  expect(await user.git('show', `${snapshot.tree}:plan.md`)).toBe('staged and edited');
  expect(snapshot.baseCommit).toBe(head);
  expect(await user.git('log', '-1', '--format=%P %T %an %ce', snapshot.snapshotCommit)).toMatch(
    new RegExp(`^${head} ${snapshot.tree} Corvane \\S+\\.invalid$`),
  );
  expect(await user.git('status', '--porcelain')).toBe(status);
  expect(await user.git('rev-parse', 'HEAD')).toBe(head);
});

test('other repositories inside the worktree stay out of its tree', async () => {
  const { user, repoRoot, indexPath } = await startSnapshot();
  await user.git('init', '--quiet', 'empty');
  await user.git('worktree', 'add', '--quiet', '-b', 'feature', '.worktrees/feature');
  expect(await createImmutableGitTree({ repoRoot, indexPath })).toBe(
    await user.git('rev-parse', 'HEAD^{tree}'),
  );
});

test('what is not checked out stays in the tree, and new files beside it come in', async () => {
  const { user, repoRoot, indexPath } = await startSnapshot();
  await user.commit({ 'docs/a.md': '', 'other/b.md': '' });
  await user.git('sparse-checkout', 'set', 'docs');
  await user.write('other/c.md', '');
  const tree = await createImmutableGitTree({ repoRoot, indexPath });
  expect(await user.git('diff', '--name-status', 'HEAD', tree)).toBe('A\tother/c.md');
});

describe('a snapshot on a remote commit', () => {
  async function rebaseOn(remoteText: string) {
    const { user, repoRoot, indexPath } = await startSnapshot();
    const base = await user.git('rev-parse', 'HEAD');
    await user.write('plan.md', remoteText);
    await user.git('commit', '--quiet', '--all', '-m', 'Remote');
    const remoteCommit = await user.git('rev-parse', 'HEAD');
    await user.git('reset', '--quiet', '--hard', base);
    await user.write('plan.md', 'one, edited here\ntwo\nthree\nfour\n');
    const { snapshotCommit } = await createImmutableGitSnapshot({ repoRoot, indexPath });
    return {
      user,
      remoteCommit,
      rebased: await rebaseImmutableGitSnapshot({ repoRoot, snapshotCommit, remoteCommit }),
    };
  }

  test('holds the changes of both sides', async () => {
    const { user, remoteCommit, rebased } = await rebaseOn('one\ntwo\nthree\nfour, edited there\n');
    if (!rebased.ok) throw new Error('expected a merged snapshot');
    expect(await user.git('show', `${rebased.tree}:plan.md`)).toBe(
      'one, edited here\ntwo\nthree\nfour, edited there',
    );
    expect(await user.git('log', '-1', '--format=%P %T', rebased.rebasedCommit)).toBe(
      `${remoteCommit} ${rebased.tree}`,
    );
  });

  test('is a conflict when both changed the same line', async () => {
    const { rebased } = await rebaseOn('one, edited there\ntwo\nthree\nfour\n');
    expect(rebased).toMatchObject({ ok: false, conflict: true, files: 'plan.md' });
  });

  test('rejects when Git cannot read a commit', async () => {
    const { repoRoot } = await startSnapshot();
    const options = { repoRoot, snapshotCommit: 'HEAD', remoteCommit: 'f'.repeat(40) };
    await expect(rebaseImmutableGitSnapshot(options)).rejects.toThrow('not something we can merge');
  });
});

test('an object id has 40 to 64 hexadecimal digits', () => {
  expect(parseGitOid(` ${'A1'.repeat(20)} \n`)).toBe('A1'.repeat(20));
  expect(() => parseGitOid('a'.repeat(39))).toThrow('Git returned an invalid commit id: aaa');
  expect(() => parseGitOid('a'.repeat(65))).toThrow('invalid commit id');
  expect(() => parseGitOid('\n', 'merged tree')).toThrow(
    'Git returned an invalid merged tree: <empty>',
  );
});
