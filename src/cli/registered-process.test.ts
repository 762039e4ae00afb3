import { expect, test } from 'vitest';
import {
  corvaneCommandLineLooksLikeCorvane,
  processCommandLineCommand,
  tcpPortOwnerCommand,
  tellsTcpPortOwner,
} from './registered-process.js';

test.each([
  [
    'linux',
    ['lsof', '-nP', '-a', '-p', '42', '-iTCP:4317', '-sTCP:LISTEN'],
    ['ps', '-p', '42', '-o', 'command='],
  ],
  [
    'win32',
    ['netstat', '-ano', '-p', 'tcp'],
    [
      'powershell.exe',
      '-NoProfile',
      '-NonInteractive',
      '-Command',
      '(Get-CimInstance Win32_Process -Filter "ProcessId = 42").CommandLine',
    ],
  ],
] as const)('%s tells who holds a port and what runs', (platform, ownerCommand, lineCommand) => {
  const words = ({ program, args }: ReturnType<typeof tcpPortOwnerCommand>) => [program, ...args];
  expect(words(tcpPortOwnerCommand(platform, 42, 4317))).toEqual(ownerCommand);
  expect(words(processCommandLineCommand(platform, 42))).toEqual(lineCommand);
});

test.each([
  ['darwin', 'node 42 ann 21u IPv4 TCP 127.0.0.1:4317 (LISTEN)\n', true],
  ['linux', '\n', false],
  ['win32', '  TCP    127.0.0.1:4317   0.0.0.0:0   LISTENING   42\r\n', true],
  ['win32', '  TCP    127.0.0.1:4317   0.0.0.0:0   LISTENING   421\r\n', false],
  ['win32', '  TCP    127.0.0.1:14317  0.0.0.0:0   LISTENING   42\r\n', false],
  ['win32', '  TCP    127.0.0.1:4317   127.0.0.1:9   ESTABLISHED   42\r\n', false],
] as const)('on %s, %j names the owner: %s', (platform, output, isOwner) => {
  expect(tellsTcpPortOwner(platform, output, 42, 4317)).toBe(isOwner);
});

test.each([
  ['node dist/src/cli/corvane.js --no-open', true],
  [String.raw`"C:\Program Files\node.exe" "C:\corvane\dist\src\cli\corvane.js"`, true],
  ['node /usr/local/bin/corvane docs/a.md', true],
  ['node /home/ann/notes/node_modules/.bin/tessen', true],
  ['node server.js --name corvane', false],
  ['node /usr/local/bin/corvane-import', false],
])('the command line %j is a launcher’s: %s', (commandLine, isLauncher) => {
  expect(corvaneCommandLineLooksLikeCorvane(commandLine)).toBe(isLauncher);
});
