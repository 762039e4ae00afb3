import { constants } from 'node:fs';
import { access, lstat, mkdtemp, readdir, rename, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { readMacAppVersion, runMacTool, type RunTool, verifySignedMacApp } from './app-bundle.js';

/** Begins the name of new contents that are not whole yet, beside the old ones. */
const NEXT_CONTENTS = '.tessen-next-';

/** An app that has new contents, but can still get its old ones back. */
interface MacContentsReplacement {
  /** Both answer false once either was called. */
  readonly commit: () => Promise<boolean>;
  readonly rollback: () => Promise<boolean>;
}

interface MacContentsReplacementOptions {
  readonly sourceAppPath: string;
  readonly targetAppPath: string;
  readonly expectedVersion: string;
  readonly expectedTeamIdentifier?: string;
  /** Called once the new contents are there; when it fails, the old ones stay. */
  readonly beforeReplacing?: () => Promise<void>;
  /** Where the old contents wait. */
  readonly temporaryFolder?: string;
  readonly run?: RunTool;
}

/** The resolved path of an app's folder. */
export async function macAppFolder(label: string, appPath: string): Promise<string> {
  const folder = path.resolve(appPath.trim());
  const entry = appPath.trim() === '' ? null : await lstat(folder).catch(() => null);
  if (!entry?.isDirectory()) {
    throw new Error(`Expected a non-symlink ${label} App directory: ${folder}`);
  }
  return folder;
}

export function isInside(folder: string, root: string): boolean {
  return folder.startsWith(root + path.sep);
}

/** Fails where an app cannot be replaced: each quit would only start it again. */
export async function requireReplaceable(appPath: string, temporaryFolder: string): Promise<void> {
  // Run from a disk image it is read-only.
  await access(appPath, constants.W_OK);
  if ((await stat(appPath)).dev !== (await stat(temporaryFolder)).dev) {
    throw new Error('The rollback directory is not on the same volume as the target App');
  }
}

/**
 * Gives the installed app the contents of another one. Its folder stays the same, so that the system
 * goes on to know it; a failure leaves the old contents in place.
 */
export async function beginMacAppContentsReplacement({
  sourceAppPath,
  targetAppPath,
  expectedVersion,
  expectedTeamIdentifier,
  beforeReplacing = async () => undefined,
  temporaryFolder = tmpdir(),
  run = runMacTool,
}: MacContentsReplacementOptions): Promise<MacContentsReplacement> {
  const source = await macAppFolder('source', sourceAppPath);
  const target = await macAppFolder('target', targetAppPath);
  if (source === target) throw new Error('The source and target App paths must be distinct');
  if (isInside(source, target) || isInside(target, source)) {
    throw new Error('The source and target App paths must not overlap');
  }
  await requireReplaceable(target, temporaryFolder);
  const requireOfficial = async (appPath: string, label: string) => {
    await verifySignedMacApp(appPath, {
      run,
      ...(expectedTeamIdentifier && { expectedTeamIdentifier }),
    });
    if ((await readMacAppVersion(appPath, run)) !== expectedVersion) {
      throw new Error(`The ${label} App is not Corvane ${expectedVersion}`);
    }
  };
  await requireOfficial(source, 'source');

  // Not with this process's own file functions: they take an app's packed code for a folder.
  const remove = (folder: string) => run('/bin/rm', ['-rf', folder]);
  for (const name of await readdir(target)) {
    // Left by a copy that was cut short: macOS takes no app for signed that holds more than its contents.
    if (name.startsWith(NEXT_CONTENTS)) await remove(path.join(target, name));
  }
  const before = await stat(target);
  const contents = path.join(target, 'Contents');
  const nextContents = path.join(target, `${NEXT_CONTENTS}${process.pid}-${Date.now()}`);
  const rollbackFolder = await mkdtemp(path.join(temporaryFolder, 'tessen-update-rollback.'));
  const oldContents = path.join(rollbackFolder, 'Contents');

  let isSettled = false;
  let isOldAway = false;
  let isNewInstalled = false;

  const rollback = async () => {
    if (isSettled) return false;
    // Deleting takes long and can fail: that comes last, when the old contents are back.
    if (isNewInstalled) await rename(contents, path.join(rollbackFolder, 'Failed'));
    isNewInstalled = false;
    if (isOldAway) await rename(oldContents, contents);
    isSettled = true;
    await remove(nextContents).catch(() => undefined);
    await remove(rollbackFolder).catch(() => undefined);
    return true;
  };

  const commit = async () => {
    if (isSettled) return false;
    isSettled = true;
    return remove(rollbackFolder).then(
      () => true,
      () => false,
    );
  };

  try {
    await run('ditto', [path.join(source, 'Contents'), nextContents]);
    await beforeReplacing();
    await rename(contents, oldContents);
    isOldAway = true;
    await rename(nextContents, contents);
    isNewInstalled = true;
    await requireOfficial(target, 'installed');
    if ((await stat(target)).ino !== before.ino) {
      throw new Error('The App directory inode changed during Contents replacement');
    }
  } catch (error) {
    await rollback();
    throw error;
  }
  return { commit, rollback };
}
