import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import { datasetError } from '../../content/datasets/manifest-values.js';
import { type RepositoryPath, resolveInsideRepo } from '../repository/paths.js';

export interface ReferencedFile extends RepositoryPath {
  readonly fileStat: Stats;
}

interface ReferenceOptions {
  /** Names the file in messages. */
  readonly label: string;
  readonly expectedSuffix?: string;
}

/** Finds the file that `ownerPath` refers to; references start from the owner's folder. */
export async function resolveDatasetReference(
  repoRoot: string,
  ownerPath: string,
  reference: string,
  { label, expectedSuffix = '' }: ReferenceOptions,
): Promise<ReferencedFile> {
  const target = reference.trim().replaceAll('\\', '/');
  const hasScheme = /^[a-z][a-z\d+.-]*:/i.test(target);
  if (target === '' || /[\0?#]/.test(target) || path.win32.isAbsolute(target) || hasScheme) {
    throw datasetError(`${label} must be a repository-relative file path.`);
  }
  if (!target.toLowerCase().endsWith(expectedSuffix)) {
    throw datasetError(`${label} must end with ${expectedSuffix}.`);
  }
  const relativeTarget = path.posix.join(path.posix.dirname(ownerPath), target);
  const file = await resolveInsideRepo(repoRoot, relativeTarget).catch((error: unknown) => {
    throw datasetError(
      `${label} is unavailable inside the current repository: ${reference.trim()}.`,
      { cause: error },
    );
  });
  const fileStat = await stat(file.absolutePath);
  if (!fileStat.isFile()) throw datasetError(`${label} must point to a file.`);
  return { ...file, fileStat };
}
