import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fileTypeForPath, openableFileTypeForPath } from './file-types.js';

test.each([
  ['README.MD', 'markdown', '.md'],
  ['notes.markdown', undefined, undefined],
  ['.gitignore', 'code', ''],
  ['x.env', 'code', '.env'],
  ['.env', undefined, undefined],
  ['docs/Dockerfile', 'code', ''],
  ['CMakeLists.txt', 'text', '.txt'],
  ['photo.JPG', 'image', '.jpg'],
  ['a.b/name', undefined, undefined],
])('%s is of kind %s', (name, kind, extension) => {
  const type = fileTypeForPath(name);
  expect([type?.kind, type?.extension]).toEqual([kind, extension]);
});

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-types-'));
});
afterAll(() => rm(folder, { recursive: true }));

test.each([
  ['an empty file', Buffer.alloc(0), 'code'],
  ['a zero byte', Buffer.from('ab\0c'), 'unsupported'],
  ['a text cut inside a character', Buffer.from('中'.repeat(3000)), 'code'],
  ['a file that ends inside a character', Buffer.from('中').subarray(0, 2), 'unsupported'],
  ['1% control characters', Buffer.from('a'.repeat(990) + '\u0001'.repeat(10)), 'unsupported'],
  ['fewer control characters', Buffer.from('a'.repeat(991) + '\u0001'.repeat(9)), 'code'],
])('the content decides where the name tells nothing: %s', async (_, content, kind) => {
  const file = path.join(folder, 'unnamed');
  await writeFile(file, content);
  expect((await openableFileTypeForPath(file)).kind).toBe(kind);
});
