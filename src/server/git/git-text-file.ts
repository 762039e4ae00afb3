import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { withTemporaryFolder } from './temporary-folder.js';

/** Hands Git a text in a file, since a command line holds only so much. */
export function withTextFile<Result>(
  text: string,
  use: (file: string) => Promise<Result>,
): Promise<Result> {
  return withTemporaryFolder(async (folder) => {
    const file = path.join(folder, 'text');
    await writeFile(file, text);
    return use(file);
  });
}

/** The options that make Git read its path arguments from a file, separated by NUL; "-" is its input. */
export function pathsFromFile(file: string): readonly string[] {
  return [`--pathspec-from-file=${file}`, '--pathspec-file-nul'];
}
