import { join } from 'node:path';
import type { GitRunner } from '../git/git-command.js';
import { hideFiles, pathVisibility } from '../git/hidden-files.js';
import { queueWrite } from '../write-queue.js';
import { operationError } from './operation-errors.js';

interface NewName {
  readonly root: string;
  readonly path: string;
  /** The file that gets this name, or the document that the new file belongs to. */
  readonly source?: string;
  readonly locale: string;
  readonly gitRunner?: GitRunner | undefined;
}

/**
 * Refuses a name under which Git would keep from others what is meant for them, or show them what is
 * not. The answer has to be called before the name is taken: what is private stays so under any name.
 */
export async function checkNewName({
  root,
  path,
  source,
  locale,
  gitRunner,
}: NewName): Promise<() => Promise<void>> {
  const visibilityOf = (file: string) => pathVisibility(root, file, gitRunner);
  // Halfway through a merge its ignore rules are there, and what they must not show is not yet hidden.
  const isPrivate =
    source !== undefined &&
    (await queueWrite(join(root, '.git'), () => visibilityOf(source))) === 'hidden';
  const visibility = await visibilityOf(path);
  if (!isPrivate) {
    if (visibility === 'hidden') throw operationError('file_name_ignored', locale, { path });
    return async () => {};
  }
  // Git has another file of this name, which is gone here: this one would be taken for it.
  if (visibility === 'tracked') throw operationError('file_target_conflict', locale, { path });
  return () => hideFiles(root, [path]);
}
