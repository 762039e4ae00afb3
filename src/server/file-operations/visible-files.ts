import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { isExternalCommandExit } from '../external-command.js';
import { runGitCommand } from '../git/git-command.js';
import { entryStatus } from '../repository/entry-types.js';
import { isFolderView } from '../repository/file-record.js';
import { toPosixPath } from '../repository/paths.js';

/**
 * The files below a folder that Git does not ignore. Without any of them the tree does not show the
 * folder, whatever it still holds.
 */
export async function visibleFiles(root: string, folder: string): Promise<string[]> {
  const names = await readdir(path.join(root, folder), { recursive: true });
  const files = names
    .map((name) => `${folder}/${toPosixPath(name)}`)
    .filter((file) => !isFolderView(file) && !entryStatus(path.join(root, file))?.isDirectory());
  if (files.length === 0) return [];
  // The only mark for a literal path that this command takes.
  const input = files.map((file) => `./${file}\0`).join('');
  try {
    const { stdout } = await runGitCommand(root, ['check-ignore', '-z', '--stdin'], { input });
    const ignored = new Set(stdout.split('\0'));
    return files.filter((file) => !ignored.has(`./${file}`));
  } catch (error) {
    // It ignores none of them, or one belongs to a submodule.
    if (isExternalCommandExit(error, 1, 128)) return files;
    throw error;
  }
}
