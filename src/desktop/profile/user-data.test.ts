import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, realpath, symlink } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { removeFolder } from '../../server/testing/remove-folder.js';
import { createMemoryShell } from '../shell/memory.js';
import {
  applyDevelopmentUserDataOverride,
  applyStableUserDataPath,
  requestedDevelopmentUserDataDir,
} from './user-data.js';

const OPTION = '--corvane-dev-user-data-dir';

test.each([
  [[], {}, ''],
  [[`${OPTION}=`], { CORVANE_DEV_USER_DATA_DIR: '/a' }, ''],
  [['--tessen-dev-user-data-dir=/a', OPTION, ' /b '], {}, '/b'],
  [[OPTION], {}, ''],
  [[], { TESSEN_DEV_USER_DATA_DIR: '/a' }, '/a'],
  [[], { PALLISK_DEV_USER_DATA_DIR: '', TESSEN_DEV_USER_DATA_DIR: '/a' }, ''],
])('the arguments %j and variables %j ask for "%s"', (args, environment, folder) => {
  expect(requestedDevelopmentUserDataDir(args, environment)).toBe(folder);
});

describe('the folder of a developer', () => {
  let folder = '';
  let stable = '';

  beforeEach(async () => {
    folder = await realpath(await mkdtemp(path.join(os.tmpdir(), 'corvane-user-data-')));
    stable = path.join(folder, 'tessen');
    await mkdir(stable);
    await symlink(stable, path.join(folder, 'link'));
    vi.spyOn(console, 'log').mockImplementation(() => undefined);
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await removeFolder(folder);
  });

  function start(requested: string) {
    const shell = createMemoryShell({ folder, argv: ['corvane', OPTION, requested] });
    applyStableUserDataPath(shell);
    const apply = () => applyDevelopmentUserDataOverride(shell, {});
    return { shell, apply };
  }

  test('takes the place of the stable one', () => {
    const own = path.join(folder, 'dev', 'data');
    const { shell, apply } = start(own);
    expect(apply()).toMatchObject({ applied: true, defaultDir: stable, userDataDir: own });
    expect([shell.path('userData'), shell.path('sessionData')]).toEqual([own, own]);
    expect(existsSync(own)).toBe(true);
  });

  test.each([
    ['dev', 'must be an absolute path.'],
    ['{folder}', 'inside the production profile'],
    ['{folder}/tessen', 'inside the production profile'],
    ['{folder}/tessen/..dev', 'inside the production profile'],
    ['{folder}/link/dev', 'inside the production profile'],
    ['{folder}/link', 'Refusing symbolic-link user-data path'],
  ])('is refused as %s', (requested, reason) => {
    const { shell, apply } = start(requested.replace('{folder}', folder));
    expect(apply).toThrow(reason);
    expect(shell.path('userData')).toBe(stable);
  });
});
