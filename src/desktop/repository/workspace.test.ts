import { mkdir, mkdtemp, realpath, rm } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { runGitCommand } from '../../server/git/git-command.js';
import { removeFolder } from '../../server/testing/remove-folder.js';
import { desktopConfigPath } from '../configuration/config-files.js';
import { chooseUserData } from '../profile/user-data.js';
import { createMemoryShell, type MemoryShell } from '../shell/memory.js';
import { startDesktop } from '../start-up.js';
import { state } from '../state.js';
import {
  removeRepositoryFromPanel,
  reorderRepositoriesFromPanel,
  showRepositoryPanel,
  switchRepositoryFromPanel,
} from './panel-actions.js';
import { desktopRepositoryPanelId } from './repository-panel.js';
import {
  chooseAndOpenRepository,
  closeCurrentRepository,
  openKnownRepository,
} from './workspace.js';
import { openWorktreeFromAction } from './worktree-switch.js';

let folder = '';
let shell: MemoryShell;
/** What the page answers when it shall save. */
let saveProblem: object | null = null;

beforeEach(async () => {
  saveProblem = null;
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-workspace-')));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await state.activeServer?.close();
  await removeFolder(folder);
});

async function createRepository(name: string): Promise<string> {
  const root = path.join(folder, name);
  await mkdir(root, { recursive: true });
  await runGitCommand(root, ['init', '--quiet', '--template=']);
  const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@a.example'];
  await runGitCommand(root, [...author, 'commit', '--quiet', '--allow-empty', '-m', 'Begin']);
  return root;
}

async function start(...args: readonly string[]): Promise<void> {
  shell = createMemoryShell({ folder, argv: ['corvane', ...args] });
  shell.answers.run = (script, page) => {
    if (script.includes('corvaneSaveEdits')) return saveProblem;
    return page.url().startsWith('http') && /is-workbench-loading|dispatchEvent/.test(script);
  };
  chooseUserData(shell);
  startDesktop(shell);
  await expect.poll(() => state.isDesktopReady).toBe(true);
}

/** Another server may have the port by now. */
async function servedRoot(url: string): Promise<unknown> {
  const answer = await fetch(new URL('/api/health', url)).catch(() => null);
  const health: unknown = await answer?.json();
  return health instanceof Object && 'repoRoot' in health ? health.repoRoot : null;
}

const shownPage = () => decodeURIComponent(shell.createdWindows[0]?.page.url() ?? '');
const shownRoot = () => state.activeServer?.repoRoot;
const openRoots = () => state.desktopRepositoryState.openRepoRoots;
const titles = () =>
  shell.calls.flatMap(([operation, change]) =>
    operation === 'window.set' && change instanceof Object && 'title' in change
      ? [String(change.title).replace(/^Corvane( dev)?/, '')]
      : [],
  );

test('one repository gives way to another, and only one is served', async () => {
  const notes = await createRepository('notes');
  const site = await createRepository('site');
  await start('--repo', notes);
  const firstUrl = state.activeServer?.url ?? '';
  expect(await servedRoot(firstUrl)).toBe(notes);

  const switching = openKnownRepository(site);
  expect(await openKnownRepository(notes)).toBe(false);
  expect(await showRepositoryPanel()).toBe(false);
  expect(await switching).toBe(true);
  expect(titles()).toEqual([
    ' - Opening repository',
    ' - notes',
    ' - Switching repository',
    ' - site',
  ]);
  expect(shell.createdViews.map(({ page }) => page.destroyed())).toEqual([true, true]);
  expect(await servedRoot(firstUrl)).not.toBe(notes);

  await closeCurrentRepository();
  expect([shownRoot(), openRoots()]).toEqual([notes, [notes]]);
  await closeCurrentRepository();
  expect([shownRoot(), openRoots()]).toEqual([undefined, []]);
  expect(shownPage()).not.toContain('error-box"');
  expect(state.isRepositoryTransitioning).toBe(false);
});

test('who stays with an unsaved text keeps page and app as they were', async () => {
  const notes = await createRepository('notes');
  await start('--repo', notes);
  saveProblem = { file: 'a.md', message: 'The disk is full.' };
  const callCount = shell.calls.length;
  expect(await openKnownRepository(folder)).toBe(false);
  await closeCurrentRepository();
  shell.quit();
  await expect.poll(() => shell.calls.filter(([call]) => call === 'messageBox')).toHaveLength(3);
  const later = new Set(shell.calls.slice(callCount).map(([operation]) => operation));
  expect([...later]).toEqual(['setMenu', 'page.run', 'window.show', 'messageBox', 'quit']);
  expect([shownRoot(), state.isRepositoryTransitioning, state.isQuitting]).toEqual([
    notes,
    false,
    false,
  ]);

  shell.answers.messageBox = () => 1;
  await closeCurrentRepository();
  expect(shownRoot()).toBeUndefined();
});

test('what cannot be opened is explained, and the open repository comes back', async () => {
  const notes = await createRepository('notes');
  await start('--repo', notes);
  shell.answers.chooseFolder = () => path.join(folder, 'gone');
  expect(await chooseAndOpenRepository()).toBe('invalid');
  expect(shownPage()).toContain(`Could not open this folder: ${folder}/gone`);
  expect(shownRoot()).toBe(notes);
  expect(await showRepositoryPanel()).toBe(true);
  expect(shownPage()).toBe(state.activeServer?.url);

  await openWorktreeFromAction(folder);
  expect(shell.calls.at(-1)).toMatchObject([
    'messageBox',
    { message: 'Could not switch worktrees' },
  ]);
  expect(shownPage()).toBe(state.activeServer?.url);
});

test('a link to a document that is gone names it, and leads back to the open repository', async () => {
  const notes = await createRepository('notes');
  const site = await createRepository('site');
  await start('--repo', notes);
  const { activeServer } = state;
  for (const [name, root] of Object.entries({ notes, site })) {
    expect(await openKnownRepository(root, 'docs/old name.md')).toBe(false);
    expect(shownPage()).toContain(`This document was not found in ${name}: docs/old name.md`);
    expect(shownPage()).toContain('>Back to notes<');
    expect(state.activeServer).toBe(activeServer);
    // Nobody could tell which one is meant.
    expect(shell.choose('File', 'Remove Repository from Corvane')).toBe(false);

    expect(shell.createdWindows[0]?.page.navigate('corvane://show-workbench')).toBe(false);
    await expect.poll(shownPage).toBe(activeServer?.url);
  }
  expect(shell.choose('File', 'Remove Repository from Corvane')).toBe(true);
  await expect
    .poll(() => [shownRoot(), state.isRepositoryTransitioning])
    .toEqual([undefined, false]);
});

test('a worktree takes the place of another, and the next start opens it', async () => {
  const notes = await createRepository('notes');
  const draft = path.join(folder, 'draft');
  await runGitCommand(notes, ['worktree', 'add', '--quiet', draft]);
  await start('--repo', notes);
  await openWorktreeFromAction(draft);
  expect([shownRoot(), openRoots()]).toEqual([draft, [notes]]);
  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  await start();
  expect(shownRoot()).toBe(draft);
});

test('a worktree that is removed leads to the others, while it is shown as at the next start', async () => {
  const notes = await createRepository('notes');
  const draft = path.join(folder, 'draft');
  await runGitCommand(notes, ['worktree', 'add', '--quiet', draft]);
  await start('--repo', draft);
  await runGitCommand(notes, ['worktree', 'remove', draft]);
  const answer = await fetch(new URL('/api/worktrees', state.activeServer?.url));
  expect(await answer.json()).toMatchObject({
    worktrees: [
      { root: notes, current: false },
      { root: draft, current: true, available: false },
    ],
  });
  shell.quit();
  await expect.poll(() => shell.calls).toContainEqual(['exit', 0]);
  await start();
  expect(shownRoot()).toBe(notes);

  await runGitCommand(notes, ['worktree', 'add', '--quiet', draft]);
  await openWorktreeFromAction(draft);
  await runGitCommand(notes, ['worktree', 'remove', draft]);
  await openWorktreeFromAction(notes);
  expect(shownRoot()).toBe(notes);
});

test('the panel switches, sorts and removes repositories', async () => {
  const roots = [
    await createRepository('a'),
    await createRepository('b'),
    await createRepository('c'),
  ];
  const [first = '', second = '', third = ''] = roots;
  await start('--repo', first);
  await openKnownRepository(second);
  await openKnownRepository(third);
  const ids = roots.map(desktopRepositoryPanelId);
  const [firstId = '', secondId = '', thirdId = ''] = ids;
  expect(await reorderRepositoriesFromPanel([thirdId, secondId, firstId])).toBe(false);
  expect(await showRepositoryPanel()).toBe(true);
  expect(await reorderRepositoriesFromPanel([thirdId, secondId, firstId])).toBe(true);
  expect(openRoots()).toEqual([third, second, first]);
  expect(await removeRepositoryFromPanel(secondId)).toBe(true);
  expect(shell.calls.at(-1)?.[1]).toContain('"notice":{"kind":"removed","repository":"b"}');
  expect(await switchRepositoryFromPanel(thirdId)).toBe(false);
  expect(await switchRepositoryFromPanel(firstId)).toBe(true);
  expect([shownRoot(), openRoots()]).toEqual([first, [third, first]]);
});

test('a repository closes also when the settings cannot be written', async () => {
  const notes = await createRepository('notes');
  await start('--repo', notes);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const file = desktopConfigPath(shell.path('userData'));
  await rm(file);
  await mkdir(file);
  await closeCurrentRepository();
  expect(shownRoot()).toBeUndefined();
  expect(shownPage()).toContain('class="start"');
});
