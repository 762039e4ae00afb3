import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { GitRepositoryNotFoundError } from '../git-errors.js';
import { runGitCommand } from '../git/git-command.js';
import {
  ensureWorktreeBranch,
  listGitWorktrees,
  parseGitWorktreeList,
  worktreeDisplayName,
  worktreeDisplayPath,
} from './git-worktrees.js';
import { githubBlobRootOfRemote, githubRepositoryIdentityFromRemote } from './github-remote.js';
import { findRepoRoot } from './paths.js';
import { createRepositoryInfo, findGithubRepositoryRoot } from './repositories.js';

let folder: string;
let repo: string;
const git = async (cwd: string, ...args: string[]) =>
  (await runGitCommand(cwd, ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.org', ...args]))
    .stdout;

beforeEach(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-worktrees-')));
  repo = path.join(folder, 'notes');
  await mkdir(repo);
  await git(repo, 'init', '-q', '-b', 'main');
  await git(repo, 'commit', '-q', '--allow-empty', '-m', 'Begin');
});
afterEach(() => rm(folder, { recursive: true }));

test('worktrees share the repository’s id; one whose folder is gone is not available', async () => {
  const linked = path.join(folder, '.worktrees', 'feature', 'login');
  await git(repo, 'worktree', 'add', '-q', '-b', 'feature/login', linked);
  await git(repo, 'worktree', 'add', '-q', '--detach', path.join(folder, 'gone'));
  await rm(path.join(folder, 'gone'), { recursive: true });
  await git(repo, 'remote', 'add', 'origin', 'git@github.com:Owner/Notes.git');

  expect(await createRepositoryInfo(linked)).toMatchObject({
    id: 'notes',
    root: linked,
    branch: 'feature/login',
    worktreeName: 'feature/login',
    repositoryRoot: repo,
    commonDir: path.join(repo, '.git'),
    githubBlobRoot: 'https://github.com/Owner/Notes/blob/feature/login',
    defaultFile: 'README.md',
  });
  expect(
    (await listGitWorktrees(linked)).map(({ name, primary, current, available, detached }) => [
      name,
      { primary, current, available, detached },
    ]),
  ).toEqual([
    ['notes', { primary: true, current: false, available: true, detached: false }],
    ['feature/login', { primary: false, current: true, available: true, detached: false }],
    ['gone', { primary: false, current: false, available: false, detached: true }],
  ]);
});

test('a worktree whose Git folder is elsewhere is the primary one', async () => {
  const inner = path.join(folder, 'inner');
  await git(folder, 'init', '-q', '-b', 'main', '--separate-git-dir', `${inner}.git`, inner);
  expect(await createRepositoryInfo(inner)).toMatchObject({ id: 'inner', repositoryRoot: inner });
  expect(await listGitWorktrees(inner)).toMatchObject([
    { root: inner, primary: true, current: true },
  ]);
});

test.skipIf(process.platform === 'win32')('folders may end with a blank', async () => {
  const [root, commonDir] = [path.join(folder, 'notes '), path.join(folder, 'git ')];
  await git(folder, 'init', '-q', '--separate-git-dir', commonDir, root);
  expect(await findRepoRoot(root)).toBe(root);
  expect(await createRepositoryInfo(root)).toMatchObject({ id: 'notes ', root, commonDir });
});

test('beside a bare repository the oldest worktree that is there gives the name', async () => {
  const bare = path.join(folder, 'notes.git');
  await git(folder, 'clone', '-q', '--bare', repo, bare);
  for (const name of ['third', 'second', 'first']) {
    await git(bare, 'worktree', 'add', '-q', '--detach', path.join(folder, name));
  }
  for (const id of ['third', 'second']) {
    const repositoryRoot = path.join(folder, id);
    const info = await createRepositoryInfo(path.join(folder, 'first'));
    expect(info).toMatchObject({ id, repositoryRoot });
    await rm(repositoryRoot, { recursive: true });
  }
});

test('a folder that is no worktree is named, be it missing, plain or a bare repository', async () => {
  const bare = path.join(folder, 'bare');
  await git(folder, 'init', '-q', '--bare', bare);
  for (const other of [path.join(folder, 'missing'), folder, bare]) {
    await expect(createRepositoryInfo(other)).rejects.toThrow(
      new GitRepositoryNotFoundError(other),
    );
  }
});

test('a Git without NUL separators for worktrees gives the same records', () => {
  const lines = ['worktree /a b', 'HEAD 12', 'branch refs/heads/x', '', 'worktree /c', 'bare', ''];
  const records = parseGitWorktreeList(lines.join('\n'));
  expect(records).toEqual(parseGitWorktreeList(`${lines.join('\0')}\0`));
  expect(records).toMatchObject([
    { root: '/a b', branch: 'x', bare: false },
    { root: '/c', bare: true, detached: true },
  ]);
});

test('a write on a detached HEAD gets a branch of its own, also when its name is taken', async () => {
  expect(await ensureWorktreeBranch(repo)).toEqual({ branch: 'main', created: false });
  const now = () => new Date('2025-01-02T03:04:05.678Z');
  const head = (await git(repo, 'rev-parse', 'HEAD')).trim();
  const name = `corvane/detached-${head.slice(0, 7)}-20250102-030405`;
  for (const branch of [name, `${name}-2`]) {
    await git(repo, 'switch', '-q', '--detach');
    expect(await ensureWorktreeBranch(repo, { now })).toEqual({ branch, created: true, head });
  }
  expect((await git(repo, 'branch', '--show-current')).trim()).toBe(`${name}-2`);
});

test('a branch that HEAD cannot be switched to does not stay', async () => {
  await git(repo, 'switch', '-q', '--detach');
  const lock = path.join(repo, '.git/HEAD.lock');
  await writeFile(lock, '');
  await expect(ensureWorktreeBranch(repo)).rejects.toThrow('HEAD.lock');
  expect(await git(repo, 'for-each-ref', '--format=%(refname)')).toBe('refs/heads/main\n');
  await rm(lock);
  const hook = path.join(repo, '.git/hooks/post-checkout');
  await writeFile(hook, '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  const { branch } = await ensureWorktreeBranch(repo);
  expect(await git(repo, 'branch', '--show-current')).toBe(`${branch}\n`);
});

test('a clone is found by its origin, also under a former name', async () => {
  await git(repo, 'remote', 'add', 'origin', 'https://github.com/corvane/corvane');
  const other = path.join(folder, 'other');
  await mkdir(other);
  const candidates = [path.join(folder, 'missing'), other, repo];
  expect(await findGithubRepositoryRoot('Dunmorrow/Tessen', candidates)).toBe(repo);
  expect(await findGithubRepositoryRoot('corvane/corvane', candidates, { worktree: 'x' })).toBe('');
});

test.each([
  ['git@github.com:Owner/Repo.git', 'owner/repo'],
  ['ssh://git@github.com/owner/repo.git', 'owner/repo'],
  ['https://github.com/Owner/Repo/tree', 'owner/repo'],
  ['https://notgithub.com/owner/repo', ''],
  ['https://github.com/owner', ''],
  ['../repo.git', ''],
])('the remote %s has the identity "%s"', (remote, identity) => {
  expect(githubRepositoryIdentityFromRemote(remote)).toBe(identity);
});

test('a branch name with "#" does not cut the links to the code host', () => {
  expect(githubBlobRootOfRemote('https://github.com/o/r.git', 'fix/#12')).toBe(
    'https://github.com/o/r/blob/fix/%2312',
  );
});

test('worktrees are shown by the name below their container, and below "~"', () => {
  expect(worktreeDisplayName('/src/repo/.worktrees/feature/login')).toBe('feature/login');
  expect(worktreeDisplayName('C:\\src\\repo')).toBe('repo');
  expect(worktreeDisplayPath('C:\\Users\\Ann\\src\\x', 'c:\\users\\ann')).toBe('~/src/x');
  expect(worktreeDisplayPath('/home/ann', '/home/ann/')).toBe('~');
  expect(worktreeDisplayPath('/home/anna', '/home/ann')).toBe('/home/anna');
});
