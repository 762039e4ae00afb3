import { mkdir, mkdtemp, readFile, realpath, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { RepositoryInfo } from '../../../types/repository.js';
import { createRepositoryInfo } from '../../repository/repositories.js';
import { removeFolder } from '../../testing/remove-folder.js';
import { runGitCommand } from '../git-command.js';

/** One person's clone. Paths are relative to its root. */
export interface TestClone {
  readonly root: string;
  /** Answers what Git printed, trimmed. */
  git(...args: string[]): Promise<string>;
  read(file: string): Promise<string>;
  write(file: string, text: string): Promise<void>;
  /** Writes the files and commits everything that changed; answers the commit's id. */
  commit(files?: Readonly<Record<string, string>>, message?: string): Promise<string>;
  /** Commits likewise and pushes the current branch. */
  publish(files?: Readonly<Record<string, string>>, message?: string): Promise<string>;
  info(): Promise<RepositoryInfo>;
}

/** An origin with the branch "main", cloned by the user and by a colleague. */
export interface GitFixture {
  readonly folder: string;
  /** The bare repository behind the origin. */
  readonly originRoot: string;
  readonly user: TestClone;
  readonly colleague: TestClone;
  remove(): Promise<void>;
}

export interface GitFixtureOptions {
  /** What the first commit holds. */
  readonly files?: Readonly<Record<string, string>>;
  /** "owner/name": the clones see their origin at GitHub. */
  readonly github?: string;
}

function openClone(root: string): TestClone {
  const git = async (...args: string[]) => (await runGitCommand(root, args)).stdout.trim();
  const write = async (file: string, text: string) => {
    const target = path.join(root, file);
    await mkdir(path.dirname(target), { recursive: true });
    await writeFile(target, text);
  };
  const commit = async (files: Readonly<Record<string, string>> = {}, message = 'Edit') => {
    for (const [file, text] of Object.entries(files)) await write(file, text);
    await git('add', '--all');
    await git('commit', '--quiet', '--allow-empty', '--message', message);
    return git('rev-parse', 'HEAD');
  };
  return {
    root,
    git,
    read: (file) => readFile(path.join(root, file), 'utf8'),
    write,
    commit,
    async publish(files, message) {
      const id = await commit(files, message);
      await git('push', '--quiet', 'origin', 'HEAD');
      return id;
    },
    info: () => createRepositoryInfo(root),
  };
}

/** Stands in for ssh: runs the wanted pack program on the local repository, whatever the host. */
export async function writeSshScript(folder: string, originRoot: string): Promise<string> {
  const script = path.join(folder, 'ssh');
  await writeFile(script, `#!/bin/sh\nexec "\${2%% *}" '${originRoot}'\n`, { mode: 0o755 });
  return script;
}

export async function createGitFixture({
  files = { 'README.md': '# Notes\n' },
  github,
}: GitFixtureOptions = {}): Promise<GitFixture> {
  const folder = await realpath(await mkdtemp(path.join(tmpdir(), 'corvane-git-')));
  const originRoot = path.join(folder, 'origin.git');
  const address = github === undefined ? originRoot : `git@github.com:${github}.git`;
  const sshScript = await writeSshScript(folder, originRoot);
  const settings = [
    `core.sshCommand='${sshScript}'`,
    'ssh.variant=simple',
    'user.email=someone@example.org',
    'core.autocrlf=false',
    // It would go on beside the test, and take folders away that others are reading.
    'maintenance.auto=false',
  ].flatMap((setting) => ['--config', setting]);

  const clone = async (person: string, name: string) => {
    const root = path.join(folder, person, 'notes');
    const user = ['--config', `user.name=${name}`];
    await runGitCommand(folder, [
      // Through ssh an empty origin does not tell the name of its first branch.
      '-c',
      'init.defaultBranch=main',
      'clone',
      '--quiet',
      '--template=',
      ...settings,
      ...user,
      address,
      root,
    ]);
    return openClone(root);
  };
  await runGitCommand(folder, [
    'init',
    '--quiet',
    '--bare',
    '--template=',
    '-b',
    'main',
    originRoot,
  ]);
  const user = await clone('user', 'Ann');
  await user.publish(files, 'Begin');
  return {
    folder,
    originRoot,
    user,
    colleague: await clone('colleague', 'Ben'),
    remove: () => removeFolder(folder),
  };
}
