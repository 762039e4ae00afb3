import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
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

    const environment = { GIT_INDEX_FILE: join(root, 'private-index') };
    expect((await runGitCommand(root, ['ls-files'], { environment })).stdout).toBe('');
  } finally {
    await rm(root, { recursive: true });
  }
});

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
