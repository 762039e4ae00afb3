import { appendFile, mkdir, open, readdir, rm, symlink, utimes, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { queueWrite } from '../../write-queue.js';
import { runGitCommand } from '../git-command.js';
import { gitOnFullDisk } from '../testing/full-disk.js';
import type { TestClone } from '../testing/git-fixture.js';
import { useGitFixture } from '../testing/use-git-fixture.js';
import { fastForward } from './fast-forward.js';

/** A clone that knows the colleague's new commit but has not merged it. */
async function behindClone(incoming: Readonly<Record<string, string>>) {
  const { user, colleague } = await useGitFixture({
    files: { 'a.md': 'one\n', 'b.md': 'one\n', 'old/c.md': 'three\n', '.gitignore': 'private*\n' },
  });
  for (const [file, text] of Object.entries(incoming)) await colleague.write(file, text);
  await colleague.git('add', '--force', ...Object.keys(incoming));
  const commit = await colleague.publish();
  await user.git('fetch', '--quiet');
  return { user, colleague, commit, head: await user.git('rev-parse', 'HEAD') };
}

type Act = () => Promise<unknown>;

/** Does something right after the first Git command with this word. */
function afterCommand(word: string, act: Act): typeof runGitCommand {
  let isPast = false;
  return async (cwd, args, options) => {
    const result = await runGitCommand(cwd, args, options);
    if (!isPast && args.includes(word)) {
      isPast = true;
      await act();
    }
    return result;
  };
}

/** Does something when the new files stand: with new ignore rules, Git lists the others a second time. */
function whenMoved(act: Act): typeof runGitCommand {
  let listings = 0;
  return async (cwd, args, options) => {
    const result = await runGitCommand(cwd, args, options);
    if (args.includes('--exclude-standard')) listings += 1;
    if (args.includes('--exclude-standard') && listings === 2) await act();
    return result;
  };
}

async function expectNothingMoved(user: TestClone, head: string): Promise<void> {
  expect(await user.git('rev-parse', 'HEAD')).toBe(head);
  expect(await user.git('ls-files', '--unmerged', '--deleted')).toBe('');
  expect(await readdir(path.join(user.root, '.git/corvane-moves'))).toEqual([]);
  expect(await readdir(path.join(user.root, '.git'))).not.toContain('index.lock');
}

test('branch, index and files move together, and hidden files stay hidden', async () => {
  const { user, colleague } = await behindClone({ 'a.md': 'two\n' });
  await colleague.git('mv', 'old/c.md', 'old.md');
  await colleague.git('rm', '--quiet', 'b.md');
  await symlink('a.md', path.join(colleague.root, 'link.md'));
  await colleague.publish({ 'b.md/now a folder.md': 'new\n' });
  await user.git('fetch', '--quiet');
  await user.git('update-index', '--assume-unchanged', 'a.md');

  expect(await fastForward({ repoRoot: user.root, commit: 'origin/main' })).toEqual({
    ok: true,
    movedFiles: [{ from: 'old/c.md', to: 'old.md' }],
  });
  expect(await user.git('status', '--porcelain', '--branch')).toBe('## main...origin/main');
  expect(await user.read('link.md')).toBe('two\n');
  expect(await user.read('b.md/now a folder.md')).toBe('new\n');
  expect(await readdir(user.root)).not.toContain('old');
  await user.write('a.md', 'mine alone\n');
  expect(await user.git('status', '--porcelain')).toBe('');
});

test.each([
  ['an ignored file', 'private.md'],
  ['a file with edits', 'a.md'],
  ['a file with edits that Git overlooks', 'b.md'],
])('%s is never replaced', async (_case, file) => {
  const { user, commit, head } = await behindClone({ [file]: 'theirs\n' });
  await user.git('update-index', '--skip-worktree', 'b.md');
  await user.write(file, 'mine\n');
  expect(await fastForward({ repoRoot: user.root, commit })).toMatchObject({ undone: true });
  expect(await user.read(file)).toBe('mine\n');
  await expectNothingMoved(user, head);
});

test.each([
  ['private.md', 'ignoredName'],
  ['plan.md', 'sameName'],
])(
  'what to do with %s in the place of a new file depends on whether Git ignores it',
  async (file, kind) => {
    const { user, commit } = await behindClone({ [file]: 'theirs\n' });
    await user.write(file, 'mine\n');
    const move = await fastForward({ repoRoot: user.root, commit });
    expect(move).toMatchObject({ error: { conflict: { kind, files: file } } });
  },
);

test.each(['a.md', 'b.md'])(
  'a file saved in the second of the last look at it keeps its text when others changed %s',
  async (incoming) => {
    const { user, commit } = await behindClone({ [incoming]: 'two\n' });
    const inThatSecond = (file: string) => utimes(path.join(user.root, file), 1e9, 1e9);
    await user.git('config', 'core.trustCTime', 'false');
    await inThatSecond('a.md');
    await user.git('update-index', '--refresh');
    await inThatSecond('.git/index');
    await user.write('a.md', 'ONE\n');
    await inThatSecond('a.md');
    await fastForward({ repoRoot: user.root, commit });
    expect(await user.read('a.md')).toBe('ONE\n');
    expect(await user.git('status', '--porcelain')).toBe('M a.md');
  },
);

test('no file is written through a link that stands for its folder', async () => {
  const { user, commit, head } = await behindClone({ 'private/a.md': 'theirs\n' });
  const outside = path.join(user.root, '..', 'outside');
  await mkdir(outside);
  await symlink(outside, path.join(user.root, 'private'));
  expect(await fastForward({ repoRoot: user.root, commit })).toMatchObject({ undone: true });
  expect(await readdir(outside)).toEqual([]);
  await expectNothingMoved(user, head);
});

test.each([
  [
    'before it is replaced',
    'one\n',
    // The workbench saves at once, however long Git looks at the files.
    (save: Act) => afterCommand('--modified', () => queueWrite('/', save)),
  ],
  ['after it was replaced', 'two\n', whenMoved],
])('a file saved right %s keeps its text, and the rest is as before', async (_, others, when) => {
  const incoming = { 'a.md': 'two\n', 'b.md': 'two\n', 'new/d.md': 'two\n', '.gitignore': '' };
  const { user, commit, head } = await behindClone(incoming);
  await user.write('private.md', 'hidden\n');
  const save = async () => {
    expect(await user.read('a.md')).toBe(others);
    await user.write('b.md', 'saved\n');
  };
  const result = await fastForward({ repoRoot: user.root, commit, commandRunner: when(save) });
  expect(result).toMatchObject({ undone: true, error: { what: 'file' } });
  expect(await user.read('b.md')).toBe('saved\n');
  expect(await user.git('status', '--porcelain')).toContain('M b.md');
  expect(await user.read('a.md')).toBe('one\n');
  await expectNothingMoved(user, head);
});

test('a program that has a replaced file open loses nothing that it writes', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n', '.gitignore': '' });
  await user.write('private.md', 'hidden\n');
  const file = path.join(user.root, 'a.md');
  const log = await open(file, 'a');
  const commandRunner = whenMoved(async () => {
    await log.write('to the old file\n');
    await appendFile(file, 'to the new one\n');
  });
  expect(await fastForward({ repoRoot: user.root, commit, commandRunner })).toMatchObject({
    undone: true,
  });
  await log.close();
  expect(await user.read('a.md')).toMatch(/to the new one\n[^]*to the old file\n/);
});

test('a commit made while the new files are written is not moved away', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n' });
  const commandRunner = afterCommand('-u', () => user.commit({ 'b.md': 'mine\n' }, 'Mine'));
  const result = await fastForward({ repoRoot: user.root, commit, commandRunner });
  expect(result).toMatchObject({ undone: true, error: { what: 'branch' } });
  expect(await user.git('log', '-1', '--format=%s')).toBe('Mine');
  expect(await user.git('status', '--porcelain')).toBe('');
});

test('a conflict that begins while the new files are written still waits for somebody', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n' });
  const blob = await user.git('rev-parse', 'HEAD:b.md');
  const input = [1, 2, 3].map((stage) => `100644 ${blob} ${stage}\tb.md\n`).join('');
  const commandRunner = afterCommand('-u', () =>
    runGitCommand(user.root, ['update-index', '--index-info'], { input }),
  );
  const result = await fastForward({ repoRoot: user.root, commit, commandRunner });
  expect(result).toMatchObject({ undone: true, error: { what: 'file' } });
  expect(await user.git('status', '--porcelain')).toBe('UU b.md');
});

test('a hook that fails after the move does not undo it', async () => {
  const { user, commit } = await behindClone({ 'a.md': 'two\n' });
  await mkdir(path.join(user.root, '.git/hooks'));
  const hook = path.join(user.root, '.git/hooks/post-merge');
  await writeFile(hook, '#!/bin/sh\ntouch private-hook\nexit 1\n', { mode: 0o755 });
  expect(await fastForward({ repoRoot: user.root, commit })).toMatchObject({ ok: true });
  expect(await readdir(user.root)).toContain('private-hook');
});

test('a full disk, a failing filter or a locked branch leaves everything as before', async () => {
  const { user, commit, head } = await behindClone({
    '.gitattributes': '*.bin filter=large\n',
    'a.md': 'two\n',
    'b.md': 'two\n'.repeat(5000),
    'c.bin': 'two\n',
  });
  const options = { repoRoot: user.root, commit };
  const moves = [
    () => fastForward({ ...options, commandRunner: gitOnFullDisk(8) }),
    async () => {
      await user.git('config', 'filter.large.smudge', 'false');
      await user.git('config', 'filter.large.required', 'true');
      return fastForward(options);
    },
    async () => {
      await user.git('config', 'filter.large.smudge', 'cat');
      await user.write('.git/refs/heads/main.lock', '');
      return fastForward(options);
    },
  ];
  for (const move of moves) {
    expect(await move()).toMatchObject({ ok: false, undone: true });
    expect(await user.git('status', '--porcelain')).toBe('');
    await expectNothingMoved(user, head);
  }
  await rm(path.join(user.root, '.git/refs/heads/main.lock'));
  expect(await fastForward(options)).toMatchObject({ ok: true });
});

test('in a part of a repository, new files elsewhere are neither written nor deleted', async () => {
  const { user, colleague } = await behindClone({ 'a.md': 'two\n', 'old/d.md': 'two\n' });
  await user.git('sparse-checkout', 'set', '--no-cone', '/*.md');
  await colleague.git('rm', '--quiet', 'old/c.md');
  await colleague.publish();
  await user.git('fetch', '--quiet');
  expect(await fastForward({ repoRoot: user.root, commit: 'origin/main' })).toMatchObject({
    ok: true,
  });
  expect(await user.git('status', '--porcelain', '--branch')).toBe('## main...origin/main');
  expect(await readdir(user.root)).toEqual(['.git', 'a.md', 'b.md']);
});

test('a linked worktree moves with an index of its own, and takes new submodules as empty folders', async () => {
  const { user, colleague } = await behindClone({ 'a.md': 'two\n' });
  const linked = path.join(user.root, '..', 'linked');
  await user.git('worktree', 'add', '--quiet', '-b', 'side', linked);
  await colleague.git(
    '-c',
    'protocol.file.allow=always',
    'submodule',
    '--quiet',
    'add',
    './',
    'sub',
  );
  await colleague.publish();
  await user.git('fetch', '--quiet');
  expect(await fastForward({ repoRoot: linked, commit: 'origin/main' })).toMatchObject({
    ok: true,
  });
  const { stdout } = await runGitCommand(linked, ['status', '--porcelain', '--branch']);
  expect(stdout).toBe('## side\n');
  expect(await readdir(path.join(linked, 'sub'))).toEqual([]);
  expect(await user.git('status', '--porcelain')).toBe('');
});
