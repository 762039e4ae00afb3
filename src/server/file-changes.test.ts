import { existsSync } from 'node:fs';
import {
  mkdtemp,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createFile, moveExclusively, overwriteFile } from './file-changes.js';

async function useFolder(): Promise<string> {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-files-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

test('a file is overwritten in place, whether its text grows or shrinks', async () => {
  const file = path.join(await useFolder(), 'a.md');
  await writeFile(file, 'first');
  const { ino } = await stat(file);
  for (const text of ['a longer second text', '短', '']) {
    const earlier = await readFile(file);
    expect(await overwriteFile({ file, earlier, content: Buffer.from(text) })).toBe(true);
    expect(await readFile(file, 'utf8')).toBe(text);
  }
  const change = { file, earlier: Buffer.from('first'), content: Buffer.from('late') };
  expect(await overwriteFile(change)).toBe(false);
  expect(await readFile(file, 'utf8')).toBe('');
  expect((await stat(file)).ino).toBe(ino);
});

/** Stands in for a full disk: the next write of this kind fails halfway. */
async function failNextWrite(file: string, method: 'write' | 'writeFile'): Promise<void> {
  const handle = await open(file, 'a');
  const prototype: typeof handle = Object.getPrototypeOf(handle);
  await handle.close();
  const write = vi.spyOn(prototype, method);
  onTestFinished(() => write.mockRestore());
  write.mockImplementationOnce(async function writeHalf(this: typeof handle) {
    await this.appendFile('half of');
    throw new Error('ENOSPC: no space left on device');
  });
}

test('a text in a file that was replaced while it was written does not count as saved', async () => {
  const folder = await useFolder();
  const file = path.join(folder, 'a.md');
  const incoming = path.join(folder, 'incoming');
  await writeFile(file, 'old');
  await writeFile(incoming, 'from a colleague');
  const handle = await open(file);
  const prototype: typeof handle = Object.getPrototypeOf(handle);
  await handle.close();
  const truncate = vi.spyOn(prototype, 'truncate');
  onTestFinished(() => truncate.mockRestore());
  truncate.mockImplementationOnce(() => rename(incoming, file));
  const change = { file, earlier: Buffer.from('old'), content: Buffer.from('new') };
  expect(await overwriteFile(change)).toBe(false);
  expect(await readFile(file, 'utf8')).toBe('from a colleague');
});

test('a full disk leaves the old text, and no half of a new file', async () => {
  const folder = await useFolder();
  const file = path.join(folder, 'a.md');
  await writeFile(file, 'the only copy');
  await failNextWrite(file, 'write');
  const earlier = await readFile(file);
  const change = { file, earlier, content: Buffer.from('half of the new text') };
  await expect(overwriteFile(change)).rejects.toThrow('ENOSPC');
  expect(await readFile(file, 'utf8')).toBe('the only copy');

  await failNextWrite(file, 'writeFile');
  await expect(createFile(path.join(folder, 'b.md'), 'half of')).rejects.toThrow('ENOSPC');
  expect(await readdir(folder)).toEqual(['a.md']);
});

test('a file never moves onto another one, nor onto a link that leads nowhere', async () => {
  const folder = await useFolder();
  const source = path.join(folder, 'a.md');
  const target = path.join(folder, 'a.mdx');
  const link = path.join(folder, 'link.mdx');
  await writeFile(source, 'text');
  await symlink('nowhere', link);
  expect(await moveExclusively(source, link)).toBe(false);
  // A save of the old name must not fall between its new and its removed name.
  const moving = moveExclusively(source, target);
  expect(existsSync(source)).toBe(false);
  expect(await moving).toBe(true);
  await writeFile(source, 'other');
  expect(await moveExclusively(source, target)).toBe(false);
  expect(await readFile(target, 'utf8')).toBe('text');
});
