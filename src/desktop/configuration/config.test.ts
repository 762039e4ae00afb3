import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { removeFolder } from '../../server/testing/remove-folder.js';
import type { DevelopmentHandoffReceipt } from '../updates/development-handoff.js';
import { desktopConfigBackupPath, desktopConfigPath } from './config-files.js';
import {
  closeDesktopRepository,
  mutateDesktopRepositoryFavorites,
  prepareDesktopDevelopmentHandoffInstallation,
  readDesktopConfig,
  reorderDesktopRepositories,
  restoreDesktopDevelopmentHandoffInstallation,
  saveDesktopDevelopmentHandoff,
  saveDesktopPreferences,
  saveDesktopRepository,
  saveDesktopUsageAnalyticsEnabled,
  saveDesktopWindowState,
} from './config.js';

let userDataDir = '';

beforeEach(async () => {
  userDataDir = await mkdtemp(path.join(os.tmpdir(), 'corvane-config-'));
});
afterEach(() => removeFolder(userDataDir));

const primary = () => readFile(desktopConfigPath(userDataDir), 'utf8');
const backup = () => readFile(desktopConfigBackupPath(userDataDir), 'utf8');

/** Stores both files as they are given; null: no file. */
async function store(primaryText: string | null, backupText: string | null): Promise<void> {
  if (primaryText !== null) await writeFile(desktopConfigPath(userDataDir), primaryText);
  if (backupText !== null) await writeFile(desktopConfigBackupPath(userDataDir), backupText);
}

describe('the files', () => {
  test('begin equal; from then on the backup is one step behind', async () => {
    const fresh = await readDesktopConfig({ userDataDir });
    expect(fresh).toMatchObject({ openRepoRoots: [], preferences: { colorMode: 'system' } });
    expect(await readdir(userDataDir)).toEqual([]);

    await saveDesktopRepository({ userDataDir, repoRoot: '/a' });
    const first = await primary();
    expect(await backup()).toBe(first);
    await saveDesktopRepository({ userDataDir, repoRoot: '/b' });
    expect(await backup()).toBe(first);
    expect(JSON.parse(await primary())).toMatchObject({ openRepoRoots: ['/a', '/b'] });
  });

  test.each([
    ['a damaged', '[]'],
    ['an emptied', ''],
    ['a missing', null],
  ])('%s one is healed from the backup, which stays', async (_name, text) => {
    const kept = '{"openRepoRoots":["/kept"]}';
    await store(text, kept);
    expect((await readDesktopConfig({ userDataDir })).openRepoRoots).toEqual(['/kept']);
    await saveDesktopRepository({ userDataDir, repoRoot: '/new' });
    expect(JSON.parse(await primary())).toMatchObject({ openRepoRoots: ['/kept', '/new'] });
    expect(await backup()).toBe(kept);
  });

  test.each([
    ['{', null],
    ['null', '{'],
    [null, '{'],
  ])('are left alone when %j and %j are all there is', async (primaryText, backupText) => {
    await store(primaryText, backupText);
    const invalid = {
      code: 'DESKTOP_CONFIG_INVALID',
      message: `Desktop config is invalid and no valid backup is available: ${desktopConfigPath(userDataDir)} (backup: ${desktopConfigBackupPath(userDataDir)})`,
    };
    await expect(readDesktopConfig({ userDataDir })).rejects.toMatchObject(invalid);
    await expect(saveDesktopRepository({ userDataDir, repoRoot: '/a' })).rejects.toMatchObject(
      invalid,
    );
    expect(await primary().catch(() => null)).toBe(primaryText);
    expect(await backup().catch(() => null)).toBe(backupText);
  });

  test('take changes one after another, also after one that failed', async () => {
    const results = await Promise.allSettled([
      saveDesktopRepository({ userDataDir, repoRoot: '/a' }),
      mutateDesktopRepositoryFavorites({
        userDataDir,
        repositoryRoot: ' ',
        operation: { action: 'add', type: 'document', path: 'a.md' },
      }),
      saveDesktopPreferences({ userDataDir, preferences: { mode: 'live' } }),
    ]);
    expect(results.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
    expect(await readDesktopConfig({ userDataDir })).toMatchObject({
      openRepoRoots: ['/a'],
      preferences: { mode: 'live' },
    });
  });

  test('keep what a later version stored, and drop what an earlier one did', async () => {
    await store('{"recentRepoRoots":["/old"],"later":{"a":1},"preferences":{"later":2}}', null);
    await saveDesktopPreferences({ userDataDir, preferences: {}, repoRoot: '/open' });
    const stored: unknown = JSON.parse(await primary());
    expect(stored).toMatchObject({
      later: { a: 1 },
      repoRoot: '/open',
      openRepoRoots: [],
      preferences: { later: 2 },
    });
    expect(stored).not.toHaveProperty('recentRepoRoots');
  });
});

describe('repositories', () => {
  test('stay once in the panel and leave it with the worktree that was open', async () => {
    await saveDesktopRepository({ userDataDir, repoRoot: '/a' });
    const config = await saveDesktopRepository({ userDataDir, repoRoot: '/b' });
    expect(config).not.toHaveProperty('repositoryRoot');
    const worktree = { userDataDir, repoRoot: '/a-branch', repositoryRoot: '/a' };
    expect(await saveDesktopRepository(worktree)).toMatchObject({
      repoRoot: '/a-branch',
      openRepoRoots: ['/a', '/b'],
    });
    expect(await closeDesktopRepository({ userDataDir, repoRoot: '/b' })).toMatchObject({
      repoRoot: '/a-branch',
      openRepoRoots: ['/a'],
    });
    expect(await closeDesktopRepository(worktree)).not.toHaveProperty('repoRoot');
  });

  test('take only a new order of themselves', async () => {
    for (const repoRoot of ['/a', '/b', '/c'])
      await saveDesktopRepository({ userDataDir, repoRoot });
    const before = await backup();
    for (const openRepoRoots of [
      ['/a', '/b', '/c'],
      ['/c', '/b'],
      ['/c', '/b', '/b'],
      ['/c', '/b', '/a', '/d'],
    ]) {
      await reorderDesktopRepositories({ userDataDir, openRepoRoots });
    }
    expect(await backup()).toBe(before);
    const openRepoRoots = ['/c', '/a', '/b'];
    expect(await reorderDesktopRepositories({ userDataDir, openRepoRoots })).toMatchObject({
      openRepoRoots,
    });
  });

  test('have favorites of their own', async () => {
    const operation = { action: 'add', type: 'document', path: 'a.md' } as const;
    const config = await mutateDesktopRepositoryFavorites({
      userDataDir,
      repositoryRoot: '/a',
      operation,
    });
    expect(config.repositoryFavorites).toEqual({ '/a': [{ type: 'document', path: 'a.md' }] });
  });
});

test.each([
  [
    { bounds: { x: -20, y: 10, width: 900, height: 700 }, isMaximized: false },
    { bounds: { x: -20, y: 10, width: 900, height: 700 }, isMaximized: false },
  ],
  [
    { bounds: { x: 0.5, width: 900, height: 700 }, isMaximized: true },
    { bounds: { width: 900, height: 700 }, isMaximized: true },
  ],
  [{ bounds: { x: 0, y: 0, width: 0, height: 700 }, isMaximized: true }, undefined],
])('the window state %j is stored as %j', async (windowState, stored) => {
  const config = await saveDesktopWindowState({ userDataDir, windowState });
  expect(config.windowState).toEqual(stored);
});

describe('a development build that hands over', () => {
  const handoff: DevelopmentHandoffReceipt = {
    kind: 'dev-to-internal',
    version: '3.1.0',
    buildId: 'build-7',
    commit: 'abcdef0',
    releaseTrack: 'internal',
    channel: 'internal-stable',
    platform: 'darwin-universal',
  };

  test.each([
    [true, undefined],
    [false, false],
    [undefined, undefined],
  ])('with the consent %s leaves %s, and gets its own back', async (consent, left) => {
    if (consent !== undefined) {
      await saveDesktopUsageAnalyticsEnabled({ userDataDir, enabled: consent });
    }
    await saveDesktopDevelopmentHandoff({ userDataDir, handoff });
    const prepared = await prepareDesktopDevelopmentHandoffInstallation({ userDataDir, handoff });
    expect(prepared.prepared).toBe(true);
    expect(prepared.config.usageAnalyticsEnabled).toBe(left);
    expect(prepared.config).not.toHaveProperty('developmentHandoff');

    const restored = await restoreDesktopDevelopmentHandoffInstallation({
      userDataDir,
      handoff,
      ...prepared,
    });
    expect(restored.developmentHandoff).toEqual(handoff);
    expect(restored.usageAnalyticsEnabled).toBe(consent);
  });

  test('does nothing for another build than the chosen one', async () => {
    await saveDesktopDevelopmentHandoff({ userDataDir, handoff });
    const before = await primary();
    const other = { ...handoff, buildId: 'build-8' };
    expect(
      await prepareDesktopDevelopmentHandoffInstallation({ userDataDir, handoff: other }),
    ).toMatchObject({ prepared: false, config: { developmentHandoff: handoff } });
    expect(await primary()).toBe(before);
  });
});
