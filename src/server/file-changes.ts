import {
  closeSync,
  fstatSync,
  ftruncateSync,
  linkSync,
  openSync,
  readFileSync,
  statSync,
  unlinkSync,
  writeSync,
} from 'node:fs';
import { type FileHandle, mkdir, open, rename, unlink } from 'node:fs/promises';
import { entryStatus } from './repository/entry-types.js';
import { isExistingEntry } from './repository/paths.js';
import { whenFree } from './when-free.js';

/**
 * Makes a folder where none is yet. With `recursive` Node says of a read-only disk that the folder
 * around it is missing.
 */
export async function makeFolder(absolutePath: string): Promise<void> {
  if (!entryStatus(absolutePath)) await mkdir(absolutePath);
}

/** Writes a new file whole or not at all; answers false when something stands there already. */
export async function createFile(
  absolutePath: string,
  content: string | Uint8Array,
): Promise<boolean> {
  let file: FileHandle;
  try {
    file = await open(absolutePath, 'wx');
  } catch (error) {
    if (isExistingEntry(error)) return false;
    throw error;
  }
  try {
    await file.writeFile(content);
    return true;
  } catch (error) {
    await unlink(absolutePath);
    throw error;
  } finally {
    await file.close();
  }
}

/** A file, given by its absolute path, that is to get another content. */
export interface FileChange {
  readonly file: string;
  readonly earlier: Buffer;
  readonly content: Buffer;
}

/**
 * Gives a file new content in place, so that it keeps its rights and its other names. It is never
 * empty meanwhile, and when the disk is full its old content comes back. Answers false when the file
 * does not hold the earlier content any more, or another file has taken its place.
 */
export function overwriteFile({ file, earlier, content }: FileChange): boolean {
  const descriptor = openSync(file, 'r+');
  try {
    // Without a pause between the two: what another program saves meanwhile would be lost.
    if (!readFileSync(descriptor).equals(earlier)) return false;
    try {
      writeWhole(descriptor, content);
    } catch (error) {
      writeWhole(descriptor, earlier);
      throw error;
    }
    // A merge of another server may have put a new file in its place meanwhile.
    const present = statSync(file, { throwIfNoEntry: false });
    return present?.ino === fstatSync(descriptor).ino;
  } finally {
    closeSync(descriptor);
  }
}

function writeWhole(descriptor: number, content: Uint8Array): void {
  let written = 0;
  while (written < content.length) {
    written += writeSync(descriptor, content, written, content.length - written, written);
  }
  ftruncateSync(descriptor, content.length);
}

/**
 * Moves a file, or answers false when something stands at the target, which the system's rename
 * would replace. Not for a change of case alone: there the target is the file itself.
 */
export function moveExclusively(source: string, target: string): Promise<boolean> {
  return whenFree(() => moveAtOnce(source, target));
}

async function moveAtOnce(source: string, target: string): Promise<boolean> {
  // Without a pause between the two: what another program saves meanwhile would be deleted.
  try {
    linkSync(source, target);
  } catch (error) {
    if (isExistingEntry(error) || entryStatus(target)) return false;
    // Some file systems give a file only one name.
    await rename(source, target);
    return true;
  }
  try {
    unlinkSync(source);
    return true;
  } catch (error) {
    await whenFree(() => unlinkSync(target));
    throw error;
  }
}
