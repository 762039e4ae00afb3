import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findRepoRoot } from '../repository/paths.js';
import { literalPath, runGitCommand } from './git-command.js';
import { useGitFixture } from './testing/use-git-fixture.js';

test('runs in the named folder, prints more than a megabyte and takes paths literally', async () => {
  const root = await mkdtemp(join(tmpdir(), 'corvane-git-'));
  try {
    await runGitCommand(root, ['init', '--quiet']);
    await writeFile(join(root, 's.md'), 'x'.repeat(2 * 1024 * 1024));
    await writeFile(join(root, '[s].md'), 'bracketed');
    await runGitCommand(root, ['add', '--', literalPath('[s].md')]);
    expect((await runGitCommand(root, ['ls-files'])).stdout).toBe('[s].md\n');

    await runGitCommand(root, ['add', '--all']);
    expect((await runGitCommand(root, ['show', ':s.md'])).stdout).toHaveLength(2 * 1024 * 1024);

    // A file may have the name of a command that takes no input.
    const named = ['hash-object', '--stdin', '--path', 'fetch'];
    const { stdout: id } = await runGitCommand(root, named, { input: 'bracketed' });
    expect((await runGitCommand(root, ['rev-parse', ':[s].md'])).stdout).toBe(id);

    const environment = { GIT_INDEX_FILE: join(root, 'private-index') };
    expect((await runGitCommand(root, ['ls-files'], { environment })).stdout).toBe('');
  } finally {
    await rm(root, { recursive: true });
  }
});

test('a fetch that says nothing for two minutes ends, with the program that it waits for', async () => {
  const { user } = await useGitFixture();
  const ssh = join(user.root, '../ssh');
  const script = `trap "touch '${ssh} ended'; exit" TERM\ntouch '${ssh} began'\nsleep 600 &\nwait\n`;
  await writeFile(ssh, `#!/bin/sh\n${script}`, { mode: 0o755 });
  await user.git('config', 'core.sshCommand', `'${ssh}'`);
  await user.git('remote', 'set-url', 'origin', 'git@example.org:team/notes.git');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const isThere = (event: string) => () => existsSync(`${ssh} ${event}`);
  const fetch = runGitCommand(user.root, ['fetch', '--progress', 'origin']);
  const failure = expect(fetch).rejects.toMatchObject({
    externalCommandState: 'network_unavailable',
  });
  await vi.waitUntil(isThere('began'), { timeout: 30_000 });
  vi.advanceTimersByTime(120_000);
  await failure;
  await vi.waitUntil(isThere('ended'), { timeout: 30_000 });
});

test('a commit ends although its hook left a program running that goes on talking', async () => {
  const { user } = await useGitFixture();
  const hook = join(user.root, '.git/hooks/post-commit');
  await mkdir(dirname(hook), { recursive: true });
  // It ends with the repository.
  const talk = 'while [ -e .git ]; do echo word; sleep 0.5; done';
  await writeFile(hook, `#!/bin/sh\n${talk} &\n`, { mode: 0o755 });
  await runGitCommand(user.root, ['commit', '--quiet', '--allow-empty', '-m', 'Empty']);
});

test.skipIf(process.platform === 'win32')(
  'Git neither hears Ctrl+C nor asks for a key in the terminal',
  async () => {
    const { user } = await useGitFixture();
    vi.stubEnv('GPG_TTY', '/dev/tty');
    onTestFinished(() => void vi.unstubAllEnvs());
    const alias = `alias.place=!echo "$GPG_TTY"; ps -o pgid= -p $$; ps -o pgid= -p ${process.pid}`;
    const { stdout } = await runGitCommand(user.root, ['-c', alias, 'place']);
    const [terminal, group, ownGroup] = stdout.split('\n').map((line) => line.trim());
    expect(terminal).toBe('');
    expect(group).not.toBe(ownGroup);
  },
);

test('a worktree that lost its repository does not find the one around it', async () => {
  const { user } = await useGitFixture({ files: { 'inner/a.md': '' } });
  const inner = join(user.root, 'inner');
  await runGitCommand(inner, ['init', '--quiet']);
  const link = join(user.root, 'link');
  await symlink(inner, link);
  await rm(join(inner, '.git'), { recursive: true });
  for (const folder of [inner, link]) {
    await expect(runGitCommand(folder, ['status'])).rejects.toThrow('not a git repository');
    expect(await findRepoRoot(folder)).toBe(user.root);
  }
});
