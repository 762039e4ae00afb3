import type { GitRunner } from './git-command.js';

/** A file in which two states differ. */
export interface ChangedFile {
  readonly path: string;
  readonly change: 'added' | 'edited' | 'removed';
}

/** Reads what Git prints for "--name-status", "--no-renames" and "-z". */
export function changedFiles(output: string): ChangedFile[] {
  const fields = output.split('\0').values();
  const files: ChangedFile[] = [];
  for (const status of fields) {
    const path = fields.next().value;
    if (path === undefined) break;
    files.push({ path, change: status === 'A' ? 'added' : status === 'D' ? 'removed' : 'edited' });
  }
  return files;
}

/** What has to change in the files to get from one commit to another; submodules stay as they are. */
export async function readDifference(
  root: string,
  from: string,
  to: string,
  gitRunner: GitRunner,
): Promise<ChangedFile[]> {
  const options = ['-r', '--name-status', '--no-renames', '--ignore-submodules', '-z'];
  return changedFiles((await gitRunner(root, ['diff-tree', ...options, from, to])).stdout);
}
