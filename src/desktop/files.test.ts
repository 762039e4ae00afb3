import { mkdir, mkdtemp, readdir, readFile, rename, stat, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { removeFolder } from '../server/testing/remove-folder.js';
import { moveWhenFree, replaceFile } from './files.js';

let folder = '';

beforeEach(async () => {
  folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-files-'));
});
afterEach(() => removeFolder(folder));

test('replaces a file with one that only its user reads', async () => {
  const file = path.join(folder, 'config.json');
  await writeFile(file, 'old', { mode: 0o644 });
  await replaceFile(file, 'new');
  expect(await readFile(file, 'utf8')).toBe('new');
  expect(await readdir(folder)).toEqual(['config.json']);
  if (process.platform !== 'win32') expect((await stat(file)).mode & 0o777).toBe(0o600);
});

test('leaves nothing behind when it fails', async () => {
  await mkdir(path.join(folder, 'config.json', 'inside'), { recursive: true });
  await expect(replaceFile(path.join(folder, 'config.json'), 'new')).rejects.toThrow();
  expect(await readdir(folder)).toEqual(['config.json']);
});

test('waits for a program that holds the file, but not for one that is missing', async () => {
  const [from, to] = [path.join(folder, 'a'), path.join(folder, 'b')];
  await writeFile(from, '');
  let attempts = 0;
  const move = async (...paths: Parameters<typeof rename>) => {
    attempts += 1;
    if (attempts === 1) throw Object.assign(new Error('held'), { code: 'EPERM' });
    await rename(...paths);
  };
  await moveWhenFree(from, to, { move, patienceMs: 5000 });
  await expect(moveWhenFree(from, to, { move, patienceMs: 5000 })).rejects.toThrow('ENOENT');
  expect([attempts, await readdir(folder)]).toEqual([3, ['b']]);
});
