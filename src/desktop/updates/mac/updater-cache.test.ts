import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { normalizeBuildInfo } from '../../../build-info.js';
import { createMemoryShell } from '../../shell/memory.js';
import {
  configureMacUpdateInstallation,
  macShipItJobLabelForBuildInfo,
  macUpdateCachePaths,
  preserveMacUpdateAppPath,
  pruneObsoleteMacUpdatePackages,
} from './updater-cache.js';

const official = normalizeBuildInfo({ distribution: 'official' });
const jobLabel = macShipItJobLabelForBuildInfo(official);

/** A cache with three packages, of which the state names one. */
async function useCache(state: (updateRoot: string) => object | string) {
  const homeDir = await mkdtemp(path.join(tmpdir(), 'corvane-updatér-'));
  onTestFinished(() => rm(homeDir, { recursive: true }));
  const { updateRoot, stateFile } = macUpdateCachePaths({ homeDir, jobLabel });
  for (const folder of ['update.a', 'update.b', 'other']) {
    await mkdir(path.join(updateRoot, folder, 'Corvane.app'), { recursive: true });
  }
  await writeFile(path.join(updateRoot, 'update.c'), '');
  const content = state(updateRoot);
  await writeFile(stateFile, typeof content === 'string' ? content : JSON.stringify(content));
  return { homeDir, jobLabel, updateRoot, stateFile };
}

/** As macOS writes it, with accents apart from their letters. */
const addressOf = (file: string) => pathToFileURL(file.normalize('NFD')).href;

const staged = (updateRoot: string, bundle = 'update.a/Corvane.APP') => ({
  updateBundleURL: addressOf(path.join(updateRoot, bundle)),
  targetBundleURL: addressOf('/Applications/My café.app'),
  useUpdateBundleName: true,
  launchAfterInstallation: true,
});

test('the new version takes the place of the running app, under its name', async () => {
  const cache = await useCache((root) => staged(root));
  await preserveMacUpdateAppPath({ ...cache, targetAppPath: '/Applications/My café.app/' });
  expect(JSON.parse(await readFile(cache.stateFile, 'utf8'))).toEqual({
    ...staged(cache.updateRoot),
    useUpdateBundleName: false,
  });
  expect(await pruneObsoleteMacUpdatePackages(cache)).toMatchObject({
    removed: [path.join(cache.updateRoot, 'update.b')],
    complete: true,
  });
  expect((await readdir(cache.updateRoot)).sort()).toEqual([
    'ShipItState.plist',
    'other',
    'update.a',
    'update.c',
  ]);
});

test.each([
  ['is no JSON', () => '{', 'invalid'],
  ['names no app', (root: string) => staged(root, 'update.a/Corvane'), 'outside'],
  ['names a place below', (root: string) => staged(root, 'update.a/x/Corvane.app'), 'outside'],
  [
    'names the web',
    (root: string) => ({ ...staged(root), updateBundleURL: 'https://x/update.a/C.app' }),
    'outside',
  ],
  [
    'names another target',
    (root: string) => ({ ...staged(root), targetBundleURL: 'file:///x.app' }),
    'another App path',
  ],
])('a state that %s installs nothing', async (_, state, message) => {
  const cache = await useCache(state);
  const targetAppPath = '/Applications/My café.app';
  await expect(preserveMacUpdateAppPath({ ...cache, targetAppPath })).rejects.toThrow(message);
  const { removed } = await pruneObsoleteMacUpdatePackages(cache);
  expect(removed).toHaveLength(message === 'another App path' ? 1 : 0);
});

test('a state behind a link is none', async () => {
  const cache = await useCache((root) => staged(root));
  const elsewhere = path.join(cache.homeDir, 'state');
  await writeFile(elsewhere, JSON.stringify(staged(cache.updateRoot)));
  await rm(cache.stateFile);
  await symlink(elsewhere, cache.stateFile);
  const targetAppPath = '/Applications/My café.app';
  await expect(preserveMacUpdateAppPath({ ...cache, targetAppPath })).rejects.toThrow('regular');
});

test('only an installed official app may be written by the updater', () => {
  const { mac } = createMemoryShell({ folder: '/', platform: 'darwin' });
  const configure = (buildInfo = official, isPackaged = true) =>
    configureMacUpdateInstallation({ buildInfo, isPackaged, mac });
  expect([configure(official, false), configure(normalizeBuildInfo({}))]).toEqual([false, false]);
  expect(mac?.getDefault('SquirrelMacEnableDirectContentsWrite')).toBeUndefined();
  expect(configure()).toBe(true);
  expect(mac?.getDefault('SquirrelMacEnableDirectContentsWrite')).toBe(true);
});
