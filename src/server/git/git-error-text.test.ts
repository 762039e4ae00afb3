import { expect, test } from 'vitest';
import { commandErrorText, syncFailureHelp } from './git-error-text.js';
import { failedAt, refusal } from './git-step.js';

test('a failure tells why it stopped, then all that Git said', () => {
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

test('a writer reads first where their text is, and what to do next', () => {
  const failedCommand = (stderr: string, details = {}) =>
    Object.assign(new Error('Command failed'), { externalCommand: 'git', stderr, ...details });
  const remark = (text: string) => ({ code: 1, stdout: `f00d\na.md\n\nCONFLICT ${text}\n` });
  const content = remark('(content): Merge conflict in 计划.md');
  const sameName = remark('(add/add): Merge conflict in a.md');
  const sameFolder = { ...sameName, stdout: sameName.stdout.repeat(300) };
  const otherName = remark('(rename/rename): a.md renamed to b.md in 1 and to c.md in 2.');
  const failures = [
    [
      failedAt('fetch', failedCommand('fatal: Could not resolve host: a')),
      /saved on this computer.*Check your connection/,
    ],
    [
      failedAt('push', failedCommand('! [rejected] f00d -> main (fetch first)')),
      /at the same moment. .* Publish again/,
    ],
    [
      failedAt('push', failedCommand('! [remote rejected] main (protected)')),
      /may publish to this/,
    ],
    [failedAt('push', failedCommand('error: failed to push some refs to a')), /checks of this/],
    [failedAt('commit', failedCommand('error: gpg failed to sign the data')), /could not sign/],
    [
      failedAt('commit', failedCommand('error: No private key found for public key "a.pub"?')),
      /could not sign/,
    ],
    [failedAt('commit', failedCommand('npm: connection refused', { code: 1 })), /checks of this/],
    [
      failedAt('commit', failedCommand('', { message: 'Operation timed out: no word' })),
      /program that signs for you, gave no answer/,
    ],
    [failedAt('rebase remote', failedCommand('', content)), /changed 计划.md, .*delete it here/],
    [failedAt('rebase remote', failedCommand('', sameName)), /both made a.md. .*another name/],
    [
      failedAt('rebase remote', failedCommand('', sameFolder)),
      /(?:a.md.*){10}\(\+290\).*another name/,
    ],
    [failedAt('rebase remote', failedCommand('', otherName)), /gave a.md different .*earlier name/],
    [
      failedAt(
        'commit',
        failedCommand("fatal: Unable to create '/a/.git/index.lock': File exists."),
      ),
      /Another program .* try again/,
    ],
    [
      failedAt(
        'fetch',
        failedCommand('fatal: bad object refs/heads/main (conflicted copy)\nerror: a did not send'),
      ),
      /missing or damaged/,
    ],
    [
      failedAt('fetch', failedCommand("error: cannot open 'FETCH_HEAD': No space left on device")),
      /disk is full.*publish again/,
    ],
    [new Error('ENOSPC: no space left on device, mkdtemp'), /disk is full/],
    [
      failedAt('push', failedCommand('remote: fatal: write error: No space left on device')),
      /may publish to this/,
    ],
    [
      failedAt('push', failedCommand('error: remote unpack failed: No space left on device')),
      /may publish to this/,
    ],
    [refusal('preflight', 'Set your name first.'), /saved on this computer. Set your name first/],
    [failedAt('fetch', failedCommand('fatal: Authentication failed')), /sign in to Git again/],
    [
      failedAt('rebase remote', failedCommand('usage: git merge-tree <base-tree> <branch1>')),
      /saved on this computer.*Install Git 2/,
    ],
    [
      failedAt('add', failedCommand('fatal: a: Permission denied')),
      /was denied.*saved on this computer.*Try again/,
    ],
    [new Error('Nobody foresaw it'), /^Your changes are saved on this computer.*Try again/],
  ] as const;
  for (const [failure, help] of failures) expect(syncFailureHelp(failure)).toMatch(help);
});
