import { mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useGitFixture } from '../../server/git/testing/use-git-fixture.js';
import { pathWithGit } from '../../server/testing/git-in-path.js';
import { state } from '../state.js';
import { listenToHandoffs, startApp } from '../testing/running-app.js';
import { corvaneDeepLinkUrl, parseDesktopArgs } from './deep-links.js';
import { openDesktopRequest } from './open-request.js';

const HANDOFF = 'one-time-id-of-the-web-page';
const REPOSITORY = 'owner/notes';
const LINK = corvaneDeepLinkUrl({ repository: REPOSITORY, file: 'a.md', handoff: HANDOFF });

test('a link opens its document in the known clone, and the web page hears of it', async () => {
  const posted = listenToHandoffs();
  const { user, folder } = await useGitFixture({ github: REPOSITORY, files: { 'a.md': '# A\n' } });
  const { shell, asked, shownPage } = await startApp(folder, { args: ['--repo', user.root] });
  shell.tell('second-instance', ['corvane', LINK], folder);
  expect(shell.calls.at(-1)).toEqual(['window.focus']);
  await expect.poll(shownPage).toContain('file=a.md');
  await expect.poll(() => posted).toHaveLength(1);
  expect(posted[0]).toMatch(new RegExp(`^POST https://.*/open/confirm\\?id=${HANDOFF}$`));
  expect(asked).toEqual([]);

  const logFile = path.join(shell.path('userData'), 'deep-link.log');
  const log = async () => {
    const lines = (await readFile(logFile, 'utf8')).trimEnd().split('\n');
    return lines.map((line): unknown => JSON.parse(line));
  };
  await expect.poll(log).toHaveLength(3);
  const entry = { handoff: HANDOFF, repository: REPOSITORY, file: 'a.md' };
  expect(await log()).toMatchObject([
    { ...entry, event: 'received' },
    { ...entry, event: 'opened' },
    { ...entry, event: 'confirmed' },
  ]);

  const calls = shell.calls.length;
  shell.tell('open-url', 'corvane://open?repo=nothing');
  expect(shell.calls.slice(calls).map(([operation]) => operation)).toEqual([
    'window.show',
    'window.focus',
  ]);
});

test('of the links that come while the app starts, the last one opens', async () => {
  const { user, folder } = await useGitFixture({ files: { 'a.md': '# A\n', 'b.md': '# B\n' } });
  const linkTo = (file: string) => corvaneDeepLinkUrl({ repoRoot: user.root, file });
  const links = [linkTo('a.md'), linkTo('b.md'), 'corvane://open?repo=nothing'];
  const buttons = ['Open Folder'];
  const { shownPage } = await startApp(folder, { args: ['--repo', folder], links, buttons });
  expect(shownPage()).toContain('file=b.md');
});

test('a link that is clicked again while the app starts for it opens once', async () => {
  const { user, folder } = await useGitFixture({ files: { 'a.md': '# A\n' } });
  const { shell } = await startApp(folder, { args: ['--repo', user.root] });
  state.isDesktopReady = false;
  const link = corvaneDeepLinkUrl({ repoRoot: user.root, file: 'a.md' });
  const opening = openDesktopRequest(parseDesktopArgs([link]));
  shell.tell('open-url', corvaneDeepLinkUrl({ repoRoot: folder }));
  shell.tell('open-url', link);
  await opening;
  expect(state.pendingDesktopOpenRequest).toBeNull();
  shell.tell('open-url', link);
  expect(state.pendingDesktopOpenRequest).not.toBeNull();
});

test('a link waits while its user is asked about a quit, and opens in the next start', async () => {
  const { user, folder } = await useGitFixture({ files: { 'a.md': '# A\n' } });
  const { shell } = await startApp(folder, {
    args: ['--repo', user.root],
    build: { packaged: true },
  });
  shell.answers.run = (script) => script.includes('corvaneSaveEdits') && { file: 'a.md' };
  const link = corvaneDeepLinkUrl({ repoRoot: user.root, file: 'a.md' });
  shell.answers.messageBox = async ({ buttons }) => {
    shell.tell('open-url', link);
    return buttons.indexOf('Leave without saving');
  };
  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['relaunch', [link]]);
});

/** Writes down in which folders Git runs. */
async function watchGit(folder: string): Promise<() => Promise<string>> {
  const log = path.join(folder, 'git-folders');
  vi.stubEnv('PATH', await pathWithGit(path.join(folder, 'watched'), `pwd >> '${log}'`));
  onTestFinished(() => void vi.unstubAllEnvs());
  return () => readFile(log, 'utf8');
}

test('no Git runs in a folder that only a link names before the user has agreed', async () => {
  const { user, colleague, folder } = await useGitFixture({ files: { 'a.md': '# A\n' } });
  const link = corvaneDeepLinkUrl({ repoRoot: user.root, file: 'a.md' });
  const gitFolders = await watchGit(folder);
  const { shell, asked, choose, shownPage } = await startApp(folder, { args: [link] });
  const question = 'Open a folder that Corvane does not know?';
  expect(asked).toEqual([question]);
  const box = shell.calls.find(([operation]) => operation === 'messageBox')?.[1];
  expect(box).toMatchObject({ detail: expect.stringContaining(user.root), defaultId: 1 });
  // Another repository that is known makes this one no better.
  await openDesktopRequest(parseDesktopArgs(['--repo', colleague.root]));
  shell.tell('open-url', link);
  await expect.poll(() => asked).toEqual([question, question]);
  expect(await gitFolders()).toContain(colleague.root);
  expect(await gitFolders()).not.toContain(user.root);

  choose('Open Folder');
  await openDesktopRequest(parseDesktopArgs([link]));
  expect(shownPage()).toContain('file=a.md');
  // From now on it is known, with all its worktrees.
  const other = path.join(folder, 'other');
  await user.git('worktree', 'add', '--quiet', other);
  await openDesktopRequest(parseDesktopArgs([corvaneDeepLinkUrl({ repoRoot: other })]));
  expect(asked).toHaveLength(3);
  expect(state.activeServer?.repoRoot).toBe(other);
});

test('an unknown repository is asked for until the right folder comes', async () => {
  const { user, colleague, folder } = await useGitFixture({ github: REPOSITORY });
  const link = LINK.replace('a.md', 'README.md');
  const { shell, asked, choose, shownPage } = await startApp(folder, { args: [link] });
  expect(asked).toEqual(['This repository has not been added to Corvane']);
  const operations = shell.calls.map(([operation]) => operation);
  // There is something to see behind the question, and after it.
  expect(operations.indexOf('page.load')).toBeLessThan(operations.indexOf('messageBox'));
  expect(shownPage()).toMatch(/^data:/);

  await colleague.git('remote', 'set-url', 'origin', 'git@github.com:owner/other.git');
  const folders = [folder, colleague.root, user.root];
  shell.answers.chooseFolder = () => folders.shift() ?? '';
  choose('Choose Local Repository…', 'Choose Again', 'Choose Again');
  await openDesktopRequest(parseDesktopArgs([link]));
  expect(asked.slice(2)).toEqual([
    'The selected folder is not a usable Git repository',
    'The selected repository does not match this link',
  ]);
  expect(shownPage()).toContain('file=README.md');
});

test('without Git the home page says so, until its user comes back with it', async () => {
  const { user, folder } = await useGitFixture({ github: REPOSITORY, files: { 'a.md': '# A\n' } });
  const { shell, asked, shownPage } = await startApp(folder, {
    args: ['--repo', user.root],
    build: { platform: 'darwin' },
  });
  const comeBack = () => shell.createdWindows[0]?.change({}, 'focus');
  const write = (name: string, script: string) =>
    writeFile(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const calls = path.join(folder, 'calls');
  await write('git', `echo >> '${calls}'; echo 'no developer tools were found' >&2; exit 1`);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const { PATH = '' } = process.env;
  vi.stubEnv('PATH', folder);
  await openDesktopRequest(parseDesktopArgs([LINK]));
  // Nobody is asked for a repository that the app knows.
  expect(asked).toEqual([]);
  expect(shownPage()).toContain('Corvane cannot find the local Git command.');

  // On macOS each call of the missing Git opens a dialog.
  const called = await readFile(calls, 'utf8');
  comeBack();
  const tools = path.join(folder, 'tools');
  await mkdir(tools);
  await write('tools/xcode-select', 'exit 0');
  vi.stubEnv('PATH', `${tools}:${PATH}`);
  comeBack();
  await expect.poll(shownPage).toContain('Environment ready');
  expect(shownPage()).not.toContain('cannot find');
  expect(await readFile(calls, 'utf8')).toBe(called);
  vi.unstubAllEnvs();
});
