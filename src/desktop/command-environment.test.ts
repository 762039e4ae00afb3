import { mkdtemp, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeFolder } from '../server/testing/remove-folder.js';
import {
  initializeDesktopCommandEnvironment,
  readMacLoginShellPath,
} from './command-environment.js';

test.runIf(process.platform !== 'win32')(
  'a login shell tells its PATH among other things',
  async () => {
    const home = await mkdtemp(path.join(os.tmpdir(), 'corvane-home-'));
    onTestFinished(() => removeFolder(home));
    await writeFile(path.join(home, '.bash_profile'), 'echo Hello; PATH=/own/bin:/usr/bin\n');
    const environment = { HOME: home, PATH: '/usr/bin:/bin', SHELL: '/bin/bash' };
    expect(await readMacLoginShellPath({ environment })).toBe('/own/bin:/usr/bin');
  },
);

test('the next shell is asked when one has no answer', async () => {
  const asked: string[] = [];
  const read = (SHELL: string, outputs: readonly string[]) =>
    readMacLoginShellPath({
      environment: { SHELL },
      commandRunner: async (shell) => {
        const stdout = outputs[asked.push(shell) - 1];
        if (stdout === undefined) throw new Error('No such shell');
        return { stdout };
      },
    });
  expect(await read('/bin/fish', ['\0/a\n/b\n\0', '\0/old\0\0/a:/b\r\n\0'])).toBe('/a:/b');
  expect(await read('zsh', [])).toBe('');
  expect(asked).toEqual(['/bin/fish', '/bin/zsh', '/bin/zsh']);
});

test.each([
  ['/usr/bin:/bin', '/opt/bin:/usr/bin:/opt/bin', '/usr/bin:/bin:/opt/bin', 1],
  ['/usr/bin', '/usr/bin:', '/usr/bin', 0],
  ['', '/a:/b', '/a:/b', 2],
  ['/usr/bin', '/a\n/b', '/usr/bin', 0],
])('%j grows by what %j adds', async (inherited, loginPath, expected, addedEntries) => {
  const environment = { PATH: inherited };
  const options = { environment, loginPathReader: async () => loginPath };
  const status = addedEntries > 0 ? 'augmented' : 'unchanged';
  expect(await initializeDesktopCommandEnvironment({ ...options, platform: 'linux' })).toEqual({
    status: 'skipped',
    path: inherited,
    addedEntries: 0,
  });
  expect(await initializeDesktopCommandEnvironment({ ...options, platform: 'darwin' })).toEqual({
    status,
    path: expected,
    addedEntries,
  });
  expect(environment.PATH).toBe(expected);
});
