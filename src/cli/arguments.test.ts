import { expect, test } from 'vitest';
import { parseArgs } from './arguments.js';

const defaults = { file: '', port: 4317, open: true };

test.each([
  ['', defaults],
  ['docs/a.md --no-open b.md', { ...defaults, file: 'docs/a.md', open: false }],
  ['--port 5000 a.md', { ...defaults, file: 'a.md', port: 5000 }],
  ['--port', defaults],
  ['--port abc', { ...defaults, port: Number.NaN }],
  ['--verbose', { ...defaults, file: '--verbose' }],
])('corvane %s', (line, expected) => {
  expect(parseArgs(line.split(' ').filter(Boolean))).toEqual(expected);
});

test('a server that other machines reach is not to be had', () => {
  expect(() => parseArgs(['--host', '0.0.0.0'])).toThrow('only listens on localhost');
});
