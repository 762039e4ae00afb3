import { promises } from 'node:fs';
import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../server/testing/remove-folder.js';
import { readDesktopConfig } from '../configuration/config.js';
import { profileFingerprint } from './fingerprint.js';
import { migrateLegacyHumanProfile } from './migration.js';

const MARKER = '.tessen-dev-smoke-profile.json';
const now = new Date('2026-05-01T08:30:00Z');

let folder = '';
let production = '';
let legacy = '';

async function write(files: Readonly<Record<string, string | object>>): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(folder, name);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, typeof content === 'string' ? content : JSON.stringify(content));
  }
}

const read = (name: string) => readFile(path.join(folder, name), 'utf8');

const migrate = () =>
  migrateLegacyHumanProfile({
    productionUserDataDir: production,
    legacyDevelopmentUserDataDir: legacy,
    now,
  });

beforeEach(async () => {
  folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-profiles-')));
  production = path.join(folder, 'tessen');
  legacy = path.join(folder, 'legacy');
  await write({
    'tessen/desktop-config.json': {
      openRepoRoots: ['/a', '/shared'],
      preferences: { colorMode: 'light', mode: 'live', workbenchSessions: {} },
      repositoryFavorites: { '/a': [{ type: 'document', path: 'a.md' }] },
    },
    'tessen/Local Storage/leveldb/1.log': 'old',
    'tessen/Session Storage/2.log': 'kept',
    'legacy/desktop-config.json': {
      openRepoRoots: ['/b', '/shared'],
      preferences: { colorMode: 'dark' },
      repositoryFavorites: { '/b': [{ type: 'document', path: 'b.md' }] },
    },
    'legacy/Local Storage/leveldb/1.log': 'new',
    [`legacy/${MARKER}`]: {
      kind: 'tessen-development-profile',
      profileMode: 'manual',
      schemaVersion: 2,
      devUserDataDir: legacy,
      productionUserDataDir: production,
    },
  });
});
afterEach(() => removeFolder(folder));

test('both profiles become one, and a backup tells how it was', async () => {
  const before = await read('tessen/desktop-config.json');
  const { backupDir, receipt, mergedConfig } = await migrate();
  expect(mergedConfig).toMatchObject({
    openRepoRoots: ['/b', '/shared', '/a'],
    preferences: { colorMode: 'dark', mode: 'live' },
  });
  expect(Object.keys(mergedConfig.repositoryFavorites ?? {})).toEqual(['/b', '/a']);
  expect(await readDesktopConfig({ userDataDir: production })).toEqual(mergedConfig);
  expect(await read('tessen/desktop-config.backup.json')).toBe(before);
  expect(await read('tessen/Local Storage/leveldb/1.log')).toBe('new');
  expect(await read('tessen/Session Storage/2.log')).toBe('kept');
  expect((await readdir(production)).sort()).toEqual([
    'Local Storage',
    'Session Storage',
    'desktop-config.backup.json',
    'desktop-config.json',
  ]);

  expect(path.relative(folder, backupDir)).toMatch(
    /^tessen-profile-backups\/2026-05-01T08-30-00-000Z-.{6}$/,
  );
  const inBackup = (name: string) => readFile(path.join(backupDir, name), 'utf8');
  expect(JSON.parse(await inBackup('migration-receipt.json'))).toEqual(receipt);
  expect(await inBackup('production/Local Storage/leveldb/1.log')).toBe('old');
  expect(await inBackup(`legacy-development/${MARKER}`)).toContain('manual');
  expect(receipt.after.legacyDevelopment).toEqual(receipt.before.legacyDevelopment);
  expect(receipt.before.production.fileCount).toBe(3);
  expect(receipt.mergedState).toEqual({
    openRepositoryCount: 3,
    workbenchSessionCount: 0,
    favoriteScopeCount: 2,
  });
});

test.each<[string, () => Promise<unknown>, string]>([
  [
    'the marker belongs to another profile',
    () =>
      write({
        [`legacy/${MARKER}`]: {
          kind: 'tessen-development-profile',
          profileMode: 'manual',
          schemaVersion: 2,
          devUserDataDir: legacy,
          sourceUserDataDir: production,
        },
      }),
    'marker does not match',
  ],
  ['there is no marker', () => rm(path.join(legacy, MARKER)), 'marker is required'],
  [
    'a file leads elsewhere',
    () => symlink('/etc/hosts', path.join(legacy, 'Local Storage/link')),
    'cannot copy symbolic links',
  ],
  [
    'the profile itself leads elsewhere',
    async () => {
      await cp(production, path.join(folder, 'real'), { recursive: true });
      await rm(production, { recursive: true });
      await symlink(path.join(folder, 'real'), production);
    },
    'Refusing symbolic-link',
  ],
  [
    'one profile lies in the other',
    async () => {
      legacy = path.join(production, 'legacy');
    },
    'Refusing',
  ],
])('nothing is touched when %s', async (_name, change, message) => {
  await change();
  const before = await profileFingerprint(production);
  await expect(migrate()).rejects.toThrow(message);
  expect(await profileFingerprint(production)).toEqual(before);
  expect(await readdir(folder)).not.toContain('tessen-profile-backups');
});

test('a replacement that fails at its last step is taken back whole', async () => {
  const before = await profileFingerprint(production);
  const { rename } = promises;
  vi.spyOn(promises, 'rename').mockImplementation(async (from, to) => {
    const isLastStep =
      String(from).includes('.profile-migration-') && String(to).endsWith('g.json');
    if (isLastStep) throw new Error('The disk is gone.');
    return rename(from, to);
  });
  syncBuiltinESMExports();
  try {
    await expect(migrate()).rejects.toThrow('The disk is gone.');
  } finally {
    vi.restoreAllMocks();
    syncBuiltinESMExports();
  }
  expect(await profileFingerprint(production)).toEqual(before);
  expect(await readdir(production)).toHaveLength(3);
  expect(await readdir(path.join(folder, 'tessen-profile-backups'))).toHaveLength(1);
});
