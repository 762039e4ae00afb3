import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { type GitFixture } from '../../server/git/testing/git-fixture.js';
import { useGitFixture } from '../../server/git/testing/use-git-fixture.js';
import { pathExists } from '../../server/repository/paths.js';
import { state } from '../state.js';
import { listenToHandoffs, startApp } from '../testing/running-app.js';
import type { SharedOpenRequest } from './deep-links.js';
import { openDesktopRequest } from './open-request.js';
import { openSharedDesktopRequest } from './shared-link.js';

const FILE = 'README.md';

/** Each test has one of its own: what was told of the last one's may come late. */
let handoff = '';
beforeEach(() => void (handoff = randomUUID()));

function createFixture(): Promise<GitFixture> {
  return useGitFixture({ github: 'owner/notes', files: { [FILE]: 'one\n', 'a.md': 'one\n' } });
}

function requestFor(rev: string): SharedOpenRequest {
  return { share: true, repository: 'owner/notes', file: FILE, rev, handoff };
}

test('a shared document opens as it was shared, and local changes stay', async () => {
  const posted = listenToHandoffs();
  const { user, colleague, folder } = await createFixture();
  const { shell, asked, choose, shownPage } = await startApp(folder, {
    args: ['--repo', user.root],
  });
  await user.write('a.md', 'mine\n');
  const rev = await colleague.publish({ [FILE]: 'two\n' });

  await openSharedDesktopRequest(requestFor(rev));
  expect(await user.read(FILE)).toBe('one\n');
  choose('Preserve Changes and Update');
  await openSharedDesktopRequest(requestFor(rev));
  expect(asked).toEqual([
    'Update main to open the shared content',
    'Update main to open the shared content',
  ]);
  expect([await user.read(FILE), await user.read('a.md')]).toEqual(['two\n', 'mine\n']);
  expect(shownPage()).toContain(`file=${FILE}`);

  // What somebody types is a local change too, once the page has saved it.
  let answer: object | null = { file: FILE, message: 'The disk is full.' };
  shell.answers.run = async (script) => {
    if (!script.includes('corvaneSaveEdits')) return script.includes('is-workbench-loading');
    if (!answer) await user.write(FILE, 'typed\n');
    return answer;
  };
  await openSharedDesktopRequest(requestFor(rev));
  answer = null;
  choose('Sync and Open');
  await openSharedDesktopRequest(requestFor(rev));
  expect(asked.slice(2)).toEqual([
    'Could not open the shared link',
    'Sync local changes before opening the shared content',
  ]);
  expect(await user.git('status', '--porcelain')).toBe('');
  expect(await user.git('log', '-1', '--format=%s', 'origin/main')).toBe(
    'Sync local files before opening a shared link',
  );
  const states = posted
    .filter((post) => post.includes(handoff))
    .map((post) => /state=(\w+)|confirm/.exec(post)?.[1] ?? 'confirmed');
  expect(states.slice(0, 3)).toEqual(['received', 'cancelled', 'received']);
});

test('who clicks a shared link twice is asked once, and both web pages hear of it', async () => {
  const posted = listenToHandoffs();
  const { user, colleague, folder } = await createFixture();
  const { asked } = await startApp(folder, { args: ['--repo', user.root] });
  await user.write('a.md', 'mine\n');
  const request = requestFor(await colleague.publish({ [FILE]: 'two\n' }));
  const other = { ...request, handoff: randomUUID() };
  await Promise.all([request, request, other].map(openDesktopRequest));
  expect(asked).toEqual(['Update main to open the shared content']);
  const toldOf = ({ handoff: id = '' }: SharedOpenRequest) =>
    posted.filter((post) => post.includes(`id=${id}`)).length;
  await expect.poll(() => [toldOf(request), toldOf(other)]).toEqual([2, 2]);
});

test('a shared link changes nothing once the app quits', async () => {
  listenToHandoffs();
  const { user, colleague, folder } = await createFixture();
  const { shell } = await startApp(folder, { args: ['--repo', user.root] });
  const opening = openSharedDesktopRequest(
    requestFor(await colleague.publish({ [FILE]: 'two\n' })),
  );
  shell.quit();
  expect(await opening).toMatchObject({ status: 'cancelled' });
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  expect(await user.read(FILE)).toBe('one\n');
});

test('an app that quits publishes first what a shared link asked for', async () => {
  listenToHandoffs();
  const { user, colleague, folder } = await createFixture();
  const { shell, choose } = await startApp(folder, { args: ['--repo', user.root] });
  await user.write(FILE, 'mine\n');
  const rev = await colleague.publish({ 'a.md': 'two\n' });
  await mkdir(`${user.root}/.git/hooks`);
  const hook = `#!/bin/sh\ntouch '${folder}/pushing'; sleep 1\n`;
  await writeFile(`${user.root}/.git/hooks/pre-push`, hook, { mode: 0o755 });
  choose('Sync and Open');
  void openSharedDesktopRequest(requestFor(rev));
  await expect.poll(() => pathExists(`${folder}/pushing`)).toBe(true);
  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  expect(await user.git('status', '--short', '--branch')).toBe('## main...origin/main');
});

test('only the main worktree on the main branch shows a shared document', async () => {
  listenToHandoffs();
  const { user, folder } = await createFixture();
  const rev = await user.git('rev-parse', 'HEAD');
  const draft = `${folder}/draft`;
  await user.git('worktree', 'add', '--quiet', draft);
  const { asked, choose } = await startApp(folder, { args: ['--repo', draft] });
  await openSharedDesktopRequest(requestFor(rev));
  expect(state.activeServer?.repoRoot).toBe(draft);
  choose('Switch and Open');
  await openSharedDesktopRequest(requestFor(rev));
  expect(state.activeServer?.repoRoot).toBe(user.root);

  await openSharedDesktopRequest(requestFor('0'.repeat(40)));
  await user.git('switch', '--quiet', '--detach');
  await openSharedDesktopRequest(requestFor(rev));
  expect(asked).toEqual([
    'Switch to the main worktree?',
    'Switch to the main worktree?',
    'The shared revision is no longer available',
    'Could not open the shared link',
  ]);
});
