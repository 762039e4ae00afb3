import { writeFileSync } from 'node:fs';
import { mkdir, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import {
  previewRepositoryFileRename,
  renameRepositoryFile,
} from '../file-operations/file-rename.js';
import { pathsToLeaveOut } from './git-add-all.js';
import { type GitCommandRunner, runGitCommand } from './git-command.js';
import { hideFiles } from './hidden-files.js';
import { mergeRemoteChanges } from './remote/git-remote-apply.js';
import { syncSelectedFiles } from './sync/git-sync.js';
import { useGitFixture } from './testing/use-git-fixture.js';

const RULES = '/*\n!/docs/\n!/.gitignore\n';

test('a folder of private files stays private when a colleague adds its name to what is shared', async () => {
  const files = { '.gitignore': RULES, 'docs/a.md': 'a\n' };
  const { user, colleague } = await useGitFixture({ files });
  await mkdir(path.join(user.root, 'data'));
  for (let number = 0; number <= 1000; number += 1) {
    writeFileSync(path.join(user.root, 'data', `${number}.csv`), 'never publish this');
  }
  await colleague.publish({ '.gitignore': `${RULES}!/data/\n` });
  await user.write('docs/a.md', 'b\n');
  const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(synced).toMatchObject({ ok: true, files: ['docs/a.md'], remainingChanges: false });
  expect(await user.git('ls-files')).toBe('.gitignore\ndocs/a.md');
});

test('what others have in a hidden folder is shared as anywhere else', async () => {
  const { user } = await useGitFixture({ files: { 'data/shared.csv': 'theirs\n' } });
  await hideFiles(user.root, ['data/']);
  // Git lets a rule of the repository win.
  await user.publish({ '.gitignore': '!/data/\n' });
  await user.write('data/own.csv', 'never publish this');
  await user.write('data/shared.csv', 'ours\n');
  const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(synced).toMatchObject({ ok: true, files: ['data/shared.csv'], remainingChanges: false });
  expect(await user.git('ls-files')).toBe('.gitignore\ndata/shared.csv');
});

test("what the Finder leaves in folders is not published, and in nobody's way", async () => {
  const { user, colleague } = await useGitFixture({ files: { 'a.md': 'a\n', '.DS_Store': '\0' } });
  await colleague.publish({ '.DS_Store': '\0theirs', 'docs/.DS_Store': '\0theirs' });
  for (const folder of ['', 'docs/', 'new/']) await user.write(`${folder}.DS_Store`, '\0mine');
  await user.write('a.md', 'b\n');
  const sync = async () => syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(await sync()).toMatchObject({ ok: true, remainingChanges: false });
  expect(await user.git('ls-files')).toBe('.DS_Store\na.md\ndocs/.DS_Store');

  await user.git('rm', '--quiet', '--cached', '.DS_Store');
  expect(await sync()).toMatchObject({ ok: true, remainingChanges: false });
  expect(await user.git('ls-files')).toBe('a.md\ndocs/.DS_Store');
});

test('a file stays private that is renamed or looked at halfway through a merge', async () => {
  const files = { 'README.md': '# Notes\n', '.gitignore': '*.log\n' };
  const { user, colleague, originRoot } = await useGitFixture({ files });
  const repo = await user.info();
  await colleague.publish({ '.gitignore': '!*.log\n' });
  await user.write('mine.log', 'never publish this');
  await user.write('other.log', 'never publish this');

  const request = { repoRoot: user.root, filePath: 'mine.log', name: 'plan.md' };
  const { fingerprint } = await previewRepositoryFileRename(request);
  let meanwhile: Promise<unknown> = Promise.resolve();
  const snapshotCommandRunner: GitCommandRunner = async (cwd, args, options) => {
    const isHalfway = options?.environment?.['GIT_INDEX_FILE']?.endsWith('next.index');
    if (isHalfway && args.join(' ') === 'ls-files --others --exclude-standard -z') {
      const renamed = renameRepositoryFile({ ...request, fingerprint });
      meanwhile = Promise.all([renamed, syncSelectedFiles({ repo, allChanges: true })]);
      await wait(1500);
    }
    return runGitCommand(cwd, args, options);
  };
  expect(await mergeRemoteChanges({ repo, snapshotCommandRunner })).toMatchObject({ ok: true });
  await meanwhile;
  expect(await user.read('plan.md')).toBe('never publish this');
  await user.write('README.md', '# Our notes\n');
  expect(await syncSelectedFiles({ repo, allChanges: true })).toMatchObject({ ok: true });
  const published = await runGitCommand(originRoot, ['ls-tree', '--name-only', 'main']);
  expect(published.stdout).toBe('.gitignore\nREADME.md\n');
});

test('a private file or a clone that comes during a sync stays private in the next one, too', async () => {
  const { user } = await useGitFixture({ files: { '.gitignore': '!*.log\n' } });
  const repo = await user.info();
  await hideFiles(user.root, ['old.log']);
  await user.write('old.log', 'never publish this');
  await user.write('a.md', '');
  const gitRunner: typeof runGitCommand = async (cwd, args, options) => {
    if (args.includes('add')) {
      await hideFiles(user.root, ['new.log']);
      await rename(path.join(user.root, 'old.log'), path.join(user.root, 'new.log'));
      await user.git('clone', '--quiet', user.root, 'inner');
    }
    return runGitCommand(cwd, args, options);
  };
  const synced = await syncSelectedFiles({ repo, allChanges: true, gitRunner });
  expect(synced).toMatchObject({ ok: true, files: ['a.md'], remainingChanges: false });
  await user.write('a.md', 'more');
  expect(await syncSelectedFiles({ repo, allChanges: true })).toMatchObject({ files: ['a.md'] });
});

/** "café", as older systems wrote it. */
const oldName = (root: string, ending: string) =>
  Buffer.concat([Buffer.from(`${root}/caf`), Buffer.from([0xe9]), Buffer.from(ending)]);

test.runIf(process.platform === 'linux')(
  'a private file whose name is not in UTF-8 stays private',
  async () => {
    const { user, colleague } = await useGitFixture({ files: { '.gitignore': '*.log\n' } });
    const repo = await user.info();
    await writeFile(oldName(user.root, '.log'), 'never publish this');
    for (const rules of ['*.md\n', '*.md\n!caf*\n']) {
      await colleague.publish({ '.gitignore': rules });
      expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: true });
      await user.write('cafeteria.log', rules);
      const synced = await syncSelectedFiles({ repo, allChanges: true });
      expect(synced).toMatchObject({ ok: true, files: ['cafeteria.log'] });
      await colleague.git('pull', '--quiet');
    }
    expect(await user.git('ls-files')).toBe('.gitignore\ncafeteria.log');
  },
);

test.runIf(process.platform === 'linux')(
  'no name of a file that is ignored since keeps a sync from its end',
  async () => {
    const { user, originRoot } = await useGitFixture();
    const sync = async () => syncSelectedFiles({ repo: await user.info(), allChanges: true });
    await user.write(':!a.env', 'password');
    await writeFile(oldName(user.root, '.env'), '');
    await user.git('remote', 'set-url', '--push', 'origin', `${originRoot}x`);
    expect(await sync()).toMatchObject({ step: 'push' });
    await user.git('remote', 'set-url', '--push', 'origin', originRoot);
    await user.write('.gitignore', '*.env\n');
    expect(await sync()).toMatchObject({ ok: true });
    expect(await user.git('ls-tree', '--name-only', 'origin/main')).not.toContain('a.env');
  },
);

test.runIf(process.platform === 'linux')(
  'a published name that is not in UTF-8 is told of, and another one ends it',
  async () => {
    const { user, colleague } = await useGitFixture();
    const repo = await user.info();
    await writeFile(oldName(colleague.root, '.md'), 'theirs');
    await colleague.publish();
    const help = expect.stringMatching(/published a file .* cannot read: caf.\.md\. .* rename it/);
    expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: false, resultHelp: help });
    await user.write('mine.md', 'mine');
    const sync = () => syncSelectedFiles({ repo, allChanges: true });
    expect(await sync()).toMatchObject({ ok: false, resultHelp: help });
    expect(await user.read('mine.md')).toBe('mine');

    await rename(oldName(colleague.root, '.md'), path.join(colleague.root, 'café.md'));
    await colleague.publish();
    expect(await sync()).toMatchObject({ ok: true });
    expect(await user.read('café.md')).toBe('theirs');
  },
);

test('a published name that only other systems can hold is told of', async () => {
  const { user, colleague } = await useGitFixture();
  const repo = await user.info();
  // Windows refuses a "?" in the same words, and all systems this name, which it takes for ".git".
  const entry = [
    'update-index',
    '--add',
    '--cacheinfo',
    `100644,${await colleague.git('rev-parse', 'HEAD:README.md')},git~1/a.md`,
  ];
  await colleague.git('-c', 'core.protectNTFS=false', ...entry);
  await colleague.git('commit', '--quiet', '--message', 'Move notes');
  await colleague.git('push', '--quiet');
  const help = expect.stringMatching(
    /published a file .* cannot read: git~1\/a\.md\. .* rename it/,
  );
  expect(await mergeRemoteChanges({ repo })).toMatchObject({ ok: false, resultHelp: help });
  await user.write('mine.md', 'mine');
  const synced = await syncSelectedFiles({ repo, allChanges: true });
  expect(synced).toMatchObject({ ok: false, resultHelp: help });
});

test.runIf(process.platform === 'linux')(
  'a file that lost such a name does not come back to the others',
  async () => {
    const { user, colleague } = await useGitFixture();
    await writeFile(oldName(colleague.root, '.md'), 'theirs');
    await colleague.publish();
    // Git itself can bring it.
    await user.git('pull', '--quiet');
    await rename(oldName(colleague.root, '.md'), path.join(colleague.root, 'café.md'));
    await colleague.publish();
    await user.write('mine.md', 'mine');
    const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
    expect(synced).toMatchObject({ ok: true, files: ['mine.md'], remainingChanges: false });
  },
);

test('a folder stands for the private files in it, unless Git tracks some of them', async () => {
  const rules = { '.gitignore': '!/private/\n!*.md\n' };
  const { user } = await useGitFixture({ files: { ...rules, 'private/shared/a.md': '' } });
  const files = ['private/b.md', 'private/shared/c.md', 'private/more/d.md', 'private/more/e/f.md'];
  for (const file of [...files, 'g.md']) await user.write(file, '');
  await hideFiles(user.root, ['private/', 'g.md']);
  expect((await pathsToLeaveOut(user.root, runGitCommand)).toSorted()).toEqual([
    'g.md',
    'private/b.md',
    'private/more/',
    'private/shared/c.md',
  ]);
  await user.write('private/shared/a.md', 'shared');
  const synced = await syncSelectedFiles({ repo: await user.info(), allChanges: true });
  expect(synced).toMatchObject({ ok: true, files: ['private/shared/a.md'] });
  expect(await user.git('ls-files')).toBe('.gitignore\nprivate/shared/a.md');
});
