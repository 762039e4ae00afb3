import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { discardFolder } from '../when-free.js';

/** Hands Git a text in a file, since a command line holds only so much. */
export async function withTextFile<Result>(
  text: string,
  use: (file: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(path.join(tmpdir(), 'corvane-git-text-'));
  try {
    const file = path.join(folder, 'text');
    await writeFile(file, text);
    return await use(file);
  } finally {
    await discardFolder(folder);
  }
}

/** The options that make Git read its path arguments from a file, separated by NUL; "-" is its input. */
export function pathsFromFile(file: string): readonly string[] {
  return [`--pathspec-from-file=${file}`, '--pathspec-file-nul'];
}
