import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { runGitCommand } from './git-command.js';
import {
  createImmutableGitSnapshot,
  createImmutableGitTree,
  parseGitOid,
  rebaseImmutableGitSnapshot,
} from './git-immutable-snapshot.js';

let temporary: string;
let repoRoot: string;
let indexPath: string;

beforeEach(async () => {
  temporary = await mkdtemp(path.join(tmpdir(), 'corvane-snapshot-'));
  repoRoot = path.join(temporary, 'notes');
  indexPath = path.join(temporary, 'private.index');
  await mkdir(repoRoot);
  await git('init', '--quiet', '--initial-branch=main');
  await git('config', 'user.name', 'Ann');
  await git('config', 'user.email', 'ann@example.com');
  await write('plan.md', 'one\ntwo\nthree\nfour\n');
  await write('old.md', 'old\n');
  await write('.gitignore', '*.log\n');
  await git('add', '.');
  await git('commit', '--quiet', '-m', 'Start');
});

afterEach(() => rm(temporary, { recursive: true }));

async function git(...args: string[]): Promise<string> {
  return (await runGitCommand(repoRoot, args)).stdout.trimEnd();
}

function write(file: string, text: string): Promise<void> {
  return writeFile(path.join(repoRoot, file), text);
}

test('a snapshot holds every local change and leaves index, branch and files alone', async () => {
  await write('plan.md', 'staged\n');
  await git('add', 'plan.md');
  await write('plan.md', 'staged and edited\n');
  await write('new [1].md', 'new\n');
  await write('debug.log', 'ignored\n');
  await rm(path.join(repoRoot, 'old.md'));
  const status = await git('status', '--porcelain');
  const head = await git('rev-parse', 'HEAD');

  const snapshot = await createImmutableGitSnapshot({ repoRoot, indexPath });

  expect(await git('ls-tree', '-r', '--name-only', snapshot.tree)).toBe(
    '.gitignore\nnew [1].md\nplan.md',
  );
  expect(await git('show', `${snapshot.tree}:plan.md`)).toBe('staged and edited');
  expect(snapshot.baseCommit).toBe(head);
  expect(await git('log', '-1', '--format=%P %T %an %ce', snapshot.snapshotCommit)).toMatch(
    new RegExp(`^${head} ${snapshot.tree} Corvane \\S+\\.invalid$`),
  );
  expect(await git('status', '--porcelain')).toBe(status);
  expect(await git('rev-parse', 'HEAD')).toBe(head);
});

test('other repositories inside the worktree stay out of its tree', async () => {
  await git('init', '--quiet', 'empty');
  await git('worktree', 'add', '--quiet', '-b', 'feature', '.worktrees/feature');
  expect(await createImmutableGitTree({ repoRoot, indexPath })).toBe(
    await git('rev-parse', 'HEAD^{tree}'),
  );
});

describe('a snapshot on a remote commit', () => {
  async function rebaseOn(remoteText: string) {
    const base = await git('rev-parse', 'HEAD');
    await write('plan.md', remoteText);
    await git('commit', '--quiet', '--all', '-m', 'Remote');
    const remoteCommit = await git('rev-parse', 'HEAD');
    await git('reset', '--quiet', '--hard', base);
    await write('plan.md', 'one, edited here\ntwo\nthree\nfour\n');
    const { snapshotCommit } = await createImmutableGitSnapshot({ repoRoot, indexPath });
    return {
      remoteCommit,
      rebased: await rebaseImmutableGitSnapshot({ repoRoot, snapshotCommit, remoteCommit }),
    };
  }

  test('holds the changes of both sides', async () => {
    const { remoteCommit, rebased } = await rebaseOn('one\ntwo\nthree\nfour, edited there\n');
    if (!rebased.ok) throw new Error('expected a merged snapshot');
    expect(await git('show', `${rebased.tree}:plan.md`)).toBe(
      'one, edited here\ntwo\nthree\nfour, edited there',
    );
    expect(await git('log', '-1', '--format=%P %T', rebased.rebasedCommit)).toBe(
      `${remoteCommit} ${rebased.tree}`,
    );
  });

  test('is a conflict when both changed the same line', async () => {
    const { rebased } = await rebaseOn('one, edited there\ntwo\nthree\nfour\n');
    expect(rebased).toEqual({ ok: false, conflict: true });
  });

  test('rejects when Git cannot read a commit', async () => {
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
