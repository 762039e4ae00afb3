import fs, { existsSync } from 'node:fs';
import { mkdtemp, open, readdir, readFile, stat, symlink, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createFile, moveExclusively, overwriteFile } from './file-changes.js';
import { removeFolder } from './testing/remove-folder.js';

async function useFolder(): Promise<string> {
  const folder = await mkdtemp(path.join(os.tmpdir(), 'corvane-files-'));
  onTestFinished(() => removeFolder(folder));
  return folder;
}

test('a file is overwritten in place, whether its text grows or shrinks', async () => {
  const file = path.join(await useFolder(), 'a.md');
  await writeFile(file, 'first');
  const { ino } = await stat(file);
  for (const text of ['a longer second text', '短', '']) {
    const earlier = await readFile(file);
    expect(overwriteFile({ file, earlier, content: Buffer.from(text) })).toBe(true);
    expect(await readFile(file, 'utf8')).toBe(text);
  }
  const change = { file, earlier: Buffer.from('first'), content: Buffer.from('late') };
  expect(overwriteFile(change)).toBe(false);
  expect(await readFile(file, 'utf8')).toBe('');
  expect((await stat(file)).ino).toBe(ino);
});

/** Lets something happen in place of the next call of a function that works without a pause. */
function interceptOnce(method: 'writeSync' | 'ftruncateSync', act: (descriptor: number) => void) {
  const call = vi.spyOn(fs, method);
  onTestFinished(() => {
    call.mockRestore();
    syncBuiltinESMExports();
  });
  call.mockImplementationOnce((descriptor: number) => {
    act(descriptor);
    return 0;
  });
  syncBuiltinESMExports();
}

test('a text in a file that was replaced while it was written does not count as saved', async () => {
  const folder = await useFolder();
  const file = path.join(folder, 'a.md');
  const incoming = path.join(folder, 'incoming');
  await writeFile(file, 'old');
  await writeFile(incoming, 'from a colleague');
  interceptOnce('ftruncateSync', () => fs.renameSync(incoming, file));
  const change = { file, earlier: Buffer.from('old'), content: Buffer.from('new') };
  expect(overwriteFile(change)).toBe(false);
  expect(await readFile(file, 'utf8')).toBe('from a colleague');
});

test('a full disk leaves the old text, and no half of a new file', async () => {
  const folder = await useFolder();
  const file = path.join(folder, 'a.md');
  await writeFile(file, 'the only copy');
  const earlier = await readFile(file);
  const change = { file, earlier, content: Buffer.from('half of the new text') };
  const full = new Error('ENOSPC: no space left on device');
  interceptOnce('writeSync', (descriptor) => {
    fs.appendFileSync(descriptor, 'half of');
    throw full;
  });
  expect(() => overwriteFile(change)).toThrow(full);
  expect(await readFile(file, 'utf8')).toBe('the only copy');

  const handle = await open(file, 'a');
  const prototype: typeof handle = Object.getPrototypeOf(handle);
  await handle.close();
  const writeNew = vi.spyOn(prototype, 'writeFile');
  onTestFinished(() => writeNew.mockRestore());
  writeNew.mockImplementationOnce(async function writeHalf(this: typeof handle) {
    await this.appendFile('half of');
    throw full;
  });
  await expect(createFile(path.join(folder, 'b.md'), 'half of')).rejects.toThrow(full);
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

test('a file that another program holds keeps its old name alone', async () => {
  const folder = await useFolder();
  const source = path.join(folder, 'a.md');
  await writeFile(source, 'text');
  const unlink = vi.spyOn(fs, 'unlinkSync');
  onTestFinished(() => {
    unlink.mockRestore();
    syncBuiltinESMExports();
  });
  unlink.mockImplementationOnce(() => {
    throw Object.assign(new Error('held'), { code: 'EPERM' });
  });
  syncBuiltinESMExports();
  await expect(moveExclusively(source, path.join(folder, 'b.md'))).rejects.toThrow('held');
  expect(await readdir(folder)).toEqual(['a.md']);
});
