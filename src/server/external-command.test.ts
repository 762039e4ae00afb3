import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import {
  ExternalCommandOutputError,
  externalCommandOutput,
  externalCommandState,
  isExternalCommandExit,
  runExternalCommand,
} from './external-command.js';

const runNode = (script: string, options = {}) =>
  runExternalCommand(process.execPath, ['-e', script], options);

const failureOf = (run: Promise<unknown>): Promise<unknown> =>
  run.then(
    () => Promise.reject(new Error('the command should have failed')),
    (error: unknown) => error,
  );

describe('runExternalCommand', () => {
  test('passes arguments unchanged and answers both streams', async () => {
    const script = 'process.stdout.write(process.argv[1]); process.stderr.write("ü")';
    const argument = '$HOME "a b" *';
    expect(await runExternalCommand(process.execPath, ['-e', script, argument])).toEqual({
      stdout: argument,
      stderr: 'ü',
    });
  });

  test('a failure tells what ran, where, and what it said', async () => {
    const cwd = process.cwd();
    const error = await failureOf(
      runNode('console.log("out"); console.error("not a git repository"); process.exit(128)', {
        cwd,
      }),
    );
    expect(error).toMatchObject({
      code: 128,
      stdout: 'out\n',
      stderr: 'not a git repository\n',
      externalCommand: process.execPath,
      externalCommandCwd: cwd,
      externalCommandState: 'invalid_context',
    });
    expect(isExternalCommandExit(error, 1, 128)).toBe(true);
    expect(isExternalCommandExit(error, 1)).toBe(false);
  });

  test('tells a missing program from a missing folder', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'corvane-command-'));
    const missing = await failureOf(
      runExternalCommand('corvane-no-such-program', [], { cwd: folder }),
    );
    await rm(folder, { recursive: true });
    const deleted = await failureOf(runNode('', { cwd: folder }));
    expect(missing).toMatchObject({ code: 'ENOENT', externalCommandState: 'unavailable' });
    expect(deleted).toMatchObject({ code: 'ENOENT', externalCommandState: 'invalid_context' });
    expect(isExternalCommandExit(missing, 1, 2, 128)).toBe(false);
  });

  test('a time-out is an interruption, whatever the program printed', async () => {
    const script = 'console.error("authentication failed"); setTimeout(() => {}, 60_000)';
    const error = await failureOf(runNode(script, { timeout: 500 }));
    expect(error).toMatchObject({ signal: 'SIGTERM', externalCommandState: 'interrupted' });
  });

  test.skipIf(process.platform === 'win32')(
    'a time limit holds for what a program leaves running',
    async () => {
      const left = 'sleep 600 & echo $!';
      // On a busy machine it takes a while until the shell has begun.
      const { stdout } = await runExternalCommand('sh', ['-c', left], { timeout: 2000 });
      expect(process.kill(Number(stdout))).toBe(true);
    },
  );

  test('output beyond the limit is cut and fails', async () => {
    const error = await failureOf(runNode('console.log("12345678")', { maxBuffer: 4 }));
    expect(error).toMatchObject({ stdout: '1234', externalCommandState: 'failed' });
    expect(isExternalCommandExit(error, 0, 1)).toBe(false);
  });

  test('a command line that the system refuses fails like any other', async () => {
    const error = await failureOf(runExternalCommand(process.execPath, ['x'.repeat(8_000_000)]));
    expect(error).toMatchObject({ code: 'E2BIG', stdout: '', externalCommandState: 'failed' });
  });
});

describe('externalCommandState', () => {
  test.each([
    ['git@host: Permission denied (PublicKey).', 'authentication_required'],
    ['could not lock: Permission denied', 'permission_denied'],
    ["fatal: unable to access 'https://host/': an SSL error", 'network_unavailable'],
    ["fatal: unable to access 'https://host/'\nssl", 'failed'],
    ["error: unknown switch `z'", 'unsupported'],
    ['usage: git merge-tree <base-tree> <branch1> <branch2>', 'unsupported'],
    ['xcode-select: note: No developer tools were found, requesting install.', 'unavailable'],
    ['xcrun: error: invalid active developer path (/Library/Developer)', 'unavailable'],
  ])('%j is %s', (message, state) => {
    expect(externalCommandState(new Error(message))).toBe(state);
  });

  test('keeps a state that the failure carries, if it is one', () => {
    const failure = { externalCommandState: 'interrupted', message: 'authentication failed' };
    expect(externalCommandState(failure)).toBe('interrupted');
    expect(externalCommandState({ ...failure, externalCommandState: 'odd' })).toBe(
      'authentication_required',
    );
    expect(externalCommandState(undefined)).toBe('ok');
  });
});

test('externalCommandOutput joins what there is', () => {
  expect(externalCommandOutput({ stderr: 'error', stdout: '', message: 'failed' })).toBe(
    'error\nfailed',
  );
  expect(externalCommandOutput(undefined)).toBe('');
});

test('unusable output names the command line', () => {
  const error = new ExternalCommandOutputError('git', ['worktree', 'list'], 'no worktree record');
  expect(error.message).toBe('git worktree list returned no worktree record.');
  expect(externalCommandState(error)).toBe('invalid_output');
  expect(new ExternalCommandOutputError('').message).toBe(
    'External command returned unexpected output.',
  );
});
