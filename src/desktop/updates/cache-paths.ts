import path from 'node:path';

/** The folder of one release among those that are got ready, and what is in it. */
export interface UpdateCachePaths {
  readonly updateRoot: string;
  readonly versionRoot: string;
  readonly archivePartialPath: string;
  readonly archivePath: string;
  readonly extractRoot: string;
  /** Written last: a folder without it is not prepared. */
  readonly readyFile: string;
}

export function updateCachePaths(updateRoot: string, release: string): UpdateCachePaths {
  const versionRoot = path.join(updateRoot, release);
  return {
    updateRoot,
    versionRoot,
    archivePartialPath: path.join(versionRoot, 'update.zip.partial'),
    archivePath: path.join(versionRoot, 'update.zip'),
    extractRoot: path.join(versionRoot, 'extracted'),
    readyFile: path.join(versionRoot, 'ready.json'),
  };
}
