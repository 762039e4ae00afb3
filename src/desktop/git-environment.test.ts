import { expect, test } from 'vitest';
import { runExternalCommand } from '../server/external-command.js';
import {
  desktopEnvironmentChecks,
  type EnvironmentCheckOptions,
  gitChecks,
  githubLoginCheck,
  runGhAuthStatus,
} from './git-environment.js';

const printing =
  (stdout: string, stderr = '') =>
  () =>
    Promise.resolve({ stdout, stderr });
const failing = (failure: object) => () => Promise.reject(Object.assign(new Error(''), failure));

const READY: EnvironmentCheckOptions = {
  gitVersionRunner: printing('git version 2.47.1\n'),
  gitConfigRunner: (key) => printing(key === 'user.name' ? 'Ann\n' : 'ann@example.com\n')(),
  ghAuthRunner: printing(
    '',
    'github.com\n  ✓ Logged in to github.com account ann\n  - Token: ***\n',
  ),
  platform: 'darwin',
};

test('a machine that is ready is told by what its programs say', async () => {
  expect(await desktopEnvironmentChecks({ ...READY, locale: 'zh_TW' })).toEqual([
    { id: 'git-command', label: 'Git 命令', status: 'ok', message: 'git version 2.47.1' },
    { id: 'git-identity', label: 'Git 身份', status: 'ok', message: 'Ann <ann@example.com>' },
    {
      id: 'github-login',
      label: 'GitHub 登录',
      status: 'ok',
      message: '✓ Logged in to github.com account ann',
    },
  ]);
});

test('the installed Git counts, and a name that nobody has set', async () => {
  const [command, identity] = await gitChecks();
  expect(command).toMatchObject({
    status: 'ok',
    message: expect.stringMatching(/^git version \d/),
  });
  expect(identity).toMatchObject({
    status: 'warn',
    message: expect.stringMatching(/^Git user.name .* is not configured/),
  });
});

test.each<[string, string, string]>([
  ['git version 2.39.2 (Apple Git-143)', 'ok', 'git version 2.39.2 (Apple Git-143)'],
  ['git version 2.47.1.windows.1', 'ok', 'git version 2.47.1.windows.1'],
  ['git version 2', 'error', 'The Git command returned an unrecognized version'],
  ['usage: git [-v]', 'error', 'The Git command returned an unrecognized version'],
])('%s is %s', async (output, status, message) => {
  const [command] = await gitChecks({ gitVersionRunner: printing(output) });
  expect(command?.status).toBe(status);
  expect(command?.message).toContain(message);
});

test.each<[NodeJS.Platform, string]>([
  ['win32', 'Git for Windows'],
  ['darwin', 'Xcode'],
  ['linux', 'Install Git, or'],
])('without Git, %s users are told what to install', async (platform, advice) => {
  const gitVersionRunner = () => runExternalCommand('no-such-git');
  const [command, identity] = await gitChecks({ ...READY, platform, gitVersionRunner });
  expect(command).toMatchObject({ status: 'error', state: 'unavailable' });
  expect(command?.message).toContain(advice);
  expect(identity).toMatchObject({
    status: 'warn',
    message: expect.stringMatching(/^Git must be detected/),
  });
});

test.each<[string, object, object]>([
  ['not set', { code: 1 }, { status: 'warn', message: expect.stringMatching(/is not configured/) }],
  ['forbidden', { code: 'EACCES' }, { status: 'error', state: 'permission_denied' }],
])('an identity that is %s', async (_name, failure, row) => {
  const [, identity] = await gitChecks({ ...READY, gitConfigRunner: failing(failure) });
  expect(identity).toMatchObject(row);
});

test.each<[string, object, object]>([
  [
    'nobody is logged in',
    { code: 1, stderr: '\nYou are not logged into any GitHub hosts.\nRun: gh auth login' },
    { state: 'authentication_required', message: 'You are not logged into any GitHub hosts.' },
  ],
  [
    'it says nothing',
    { code: 1 },
    { state: 'failed', message: expect.stringMatching(/^GitHub CLI is not logged in/) },
  ],
  [
    'GitHub is silent',
    { signal: 'SIGTERM' },
    { state: 'interrupted', message: expect.stringMatching(/^GitHub did not/) },
  ],
  [
    'it is missing',
    { code: 'ENOENT' },
    { message: expect.stringMatching(/^GitHub CLI was not detected/) },
  ],
])('the GitHub program when %s', async (_name, failure, row) => {
  const check = await githubLoginCheck({ ghAuthRunner: failing(failure) });
  expect(check).toMatchObject({ status: 'warn', ...row });
});

test('the GitHub program is looked for off the PATH, but not past one that fails', async () => {
  const tried: string[] = [];
  const answers: Readonly<Record<string, string>> = { '/usr/local/bin/gh': 'EACCES' };
  const commandRunner = (command: string) => {
    tried.push(command);
    return failing({ code: answers[command] ?? 'ENOENT' })();
  };
  await expect(runGhAuthStatus({ commandRunner })).rejects.toMatchObject({ code: 'EACCES' });
  expect(tried).toEqual(['gh', '/opt/homebrew/bin/gh', '/usr/local/bin/gh']);
});
