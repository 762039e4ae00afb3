import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { fileManagerCommand, openerCommand, startDetached } from './system-open.js';

test.each([
  ['darwin', '/a b.md', 'open', ['/a b.md']],
  ['linux', '/a b.md', 'xdg-open', ['/a b.md']],
  [
    'win32',
    String.raw`C:\a & %PATH%.md`,
    'cmd.exe',
    ['/d', '/s', '/c', String.raw`"start "" ^"C:\a^ ^&^ ^%PATH^%.md^""`],
  ],
] as const)('%s opens %s with %s', (platform, file, program, args) => {
  expect(openerCommand(platform, file)).toMatchObject({ program, args });
});

test.each([
  ['darwin', '/docs/a.md', 'open', ['-R', '/docs/a.md'], ['/docs/a.md']],
  ['linux', '/docs/a.md', 'xdg-open', ['/docs'], ['/docs/a.md']],
  [
    'win32',
    String.raw`C:\a.md`,
    'explorer',
    ['/select,', String.raw`C:\a.md`],
    [String.raw`C:\a.md`],
  ],
] as const)('%s reveals %s with %s', (platform, entry, program, fileArgs, folderArgs) => {
  expect(fileManagerCommand(platform, entry, false)).toEqual({ program, args: fileArgs });
  expect(fileManagerCommand(platform, entry, true)).toEqual({ program, args: folderArgs });
});

test('a missing program does not disturb the server', async () => {
  startDetached({ program: 'corvane-no-such-program', args: [] });
  await wait(50);
});
