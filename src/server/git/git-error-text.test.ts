import { expect, test } from 'vitest';
import { commandErrorText } from './git-error-text.js';

test('a failure reads as its meaning, then all that Git said', () => {
  const error = Object.assign(new Error('Command failed: git fetch'), {
    stderr: 'fatal: Could not resolve host: github.com\n',
    stdout: '\n',
    corvaneRecovery: 'Restored.',
  });
  expect(commandErrorText(error)).toBe(
    [
      'The network or Git remote is temporarily unavailable. Sync has stopped.',
      'fatal: Could not resolve host: github.com',
      'Command failed: git fetch',
      'Restored.',
    ].join('\n'),
  );
  expect(commandErrorText(new Error('fatal: bad object'), { language: 'zh' })).toBe(
    'fatal: bad object',
  );
});
