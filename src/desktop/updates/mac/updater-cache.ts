import fs from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { isOfficialDistribution, releaseTrackForBuildInfo } from '../../../build-info.js';
import type { BuildInfo } from '../../../types/build-info.js';
import type { MacServices } from '../../shell/types.js';

export const COMMUNITY_MAC_SHIPIT_JOB_LABEL = 'org.corvane.community.ShipIt';
export const OFFICIAL_INTERNAL_MAC_SHIPIT_JOB_LABEL = 'com.velquist.tessen.ShipIt';
export const OFFICIAL_PUBLIC_MAC_SHIPIT_JOB_LABEL = 'com.velquist.corvane.ShipIt';

export const SQUIRREL_DIRECT_CONTENTS_WRITE_KEY = 'SquirrelMacEnableDirectContentsWrite';

type FileOperations = Pick<
  typeof fs,
  'lstat' | 'readFile' | 'readdir' | 'rename' | 'rm' | 'writeFile'
>;

/** The folder in which the platform's updater keeps what it downloaded. */
interface CacheOptions {
  readonly homeDir: string;
  readonly jobLabel: string;
  readonly files?: FileOperations;
}

/** The system writes accented letters in addresses in two parts, and in most other places in one. */
function absolutePath(file: string): string {
  return path.resolve(file).normalize();
}

/** The install job's label names its cache folder. */
export function macShipItJobLabelForBuildInfo(buildInfo: Partial<BuildInfo> = {}): string {
  if (buildInfo.distribution !== 'official') return COMMUNITY_MAC_SHIPIT_JOB_LABEL;
  return releaseTrackForBuildInfo(buildInfo) === 'internal'
    ? OFFICIAL_INTERNAL_MAC_SHIPIT_JOB_LABEL
    : OFFICIAL_PUBLIC_MAC_SHIPIT_JOB_LABEL;
}

export function macUpdateCachePaths({ homeDir, jobLabel }: Omit<CacheOptions, 'files'>): {
  readonly updateRoot: string;
  readonly stateFile: string;
} {
  if (homeDir.trim() === '') throw new Error('homeDir is required.');
  const label = jobLabel.trim();
  if (!/^[a-z\d]+(?:[.-][a-z\d]+)*$/i.test(label)) {
    throw new Error('Invalid macOS ShipIt job label.');
  }
  const updateRoot = absolutePath(path.join(homeDir, 'Library/Caches', label));
  return { updateRoot, stateFile: path.join(updateRoot, 'ShipItState.plist') };
}

/** The path that a file address names; empty for any other. */
function pathOfFileUrl(value: unknown): string {
  const text = trimmedText(value);
  if (!URL.canParse(text) || new URL(text).protocol !== 'file:') return '';
  try {
    return absolutePath(fileURLToPath(text));
  } catch {
    return '';
  }
}

/** The folder of the package that the install job would install; empty when there is none. */
function stagedUpdateDirectoryForRequest(state: unknown, updateRoot: string): string {
  const bundle = isRecord(state) ? pathOfFileUrl(state.updateBundleURL) : '';
  const folder = path.dirname(bundle);
  const isStaged =
    /\.app$/i.test(bundle) &&
    path.dirname(folder) === updateRoot &&
    path.basename(folder).startsWith('update.');
  return isStaged ? folder : '';
}

/** Makes the install job replace the running app where it stands, whatever its folder is called. */
export async function preserveMacUpdateAppPath({
  homeDir,
  jobLabel,
  targetAppPath,
  files = fs,
  now = Date.now,
  processId = process.pid,
}: CacheOptions & {
  readonly targetAppPath: string;
  readonly now?: () => number;
  readonly processId?: number;
}): Promise<{ readonly stateFile: string; readonly stagedDirectory: string }> {
  const { updateRoot, stateFile } = macUpdateCachePaths({ homeDir, jobLabel });
  if (targetAppPath.trim() === '') throw new Error('targetAppPath is required.');
  const entry = await files.lstat(stateFile).catch(() => null);
  if (!entry) throw new Error('The staged macOS update state is missing.');
  if (!entry.isFile()) throw new Error('The staged macOS update state must be a regular file.');
  const state = await readState(stateFile, files);
  if (!isRecord(state)) throw new Error('The staged macOS update state is invalid.');
  const stagedDirectory = stagedUpdateDirectoryForRequest(state, updateRoot);
  if (stagedDirectory === '') {
    throw new Error('The staged macOS update is outside the official ShipIt cache.');
  }
  if (pathOfFileUrl(state.targetBundleURL) !== absolutePath(targetAppPath)) {
    throw new Error('The staged macOS update targets another App path.');
  }

  const beside = path.join(updateRoot, `.ShipItState.corvane-${processId}-${now()}.tmp`);
  const content = JSON.stringify({ ...state, useUpdateBundleName: false });
  await files.writeFile(beside, content, { flag: 'wx', mode: 0o600 });
  try {
    await files.rename(beside, stateFile);
  } catch (error) {
    await files.rm(beside, { force: true });
    throw error;
  }
  return { stateFile, stagedDirectory };
}

async function readState(stateFile: string, files: FileOperations): Promise<unknown> {
  try {
    return JSON.parse(await files.readFile(stateFile, 'utf8'));
  } catch {
    return null;
  }
}

export interface MacUpdateCleanup {
  /** The package that stays; empty when none is known. */
  readonly preserved: string;
  readonly removed: readonly string[];
  /** False when something was left that a later cleanup has to look at. */
  readonly complete: boolean;
}

/** Removes packages of earlier updates. The install job works in the same folder at any time. */
export async function pruneObsoleteMacUpdatePackages({
  homeDir,
  jobLabel,
  files = fs,
}: CacheOptions): Promise<MacUpdateCleanup> {
  const nothing = { preserved: '', removed: [], complete: false };
  if (homeDir.trim() === '') return nothing;
  const { updateRoot, stateFile } = macUpdateCachePaths({ homeDir, jobLabel });
  const findStaged = async () =>
    stagedUpdateDirectoryForRequest(await readState(stateFile, files), updateRoot);

  let preserved = await findStaged();
  if (preserved === '') return nothing;
  const entries = await files.readdir(updateRoot, { withFileTypes: true }).catch(() => null);
  if (!entries) return { ...nothing, preserved };

  const removed: string[] = [];
  let complete = true;
  for (const entry of entries) {
    if (!entry.isDirectory() || !entry.name.startsWith('update.')) continue;
    const folder = absolutePath(path.join(updateRoot, entry.name));
    const staged = await findStaged();
    preserved = staged || preserved;
    if (staged === '') complete = false;
    if (staged === '' || folder === staged) continue;
    try {
      await files.rm(folder, { recursive: true, force: true });
      removed.push(folder);
    } catch {
      complete = false;
    }
  }
  return { preserved, removed, complete };
}

/** Lets the platform's updater write into an app that belongs to the user. Answers whether it did. */
export function configureMacUpdateInstallation({
  isPackaged,
  buildInfo,
  mac,
}: {
  readonly isPackaged: boolean;
  readonly buildInfo: BuildInfo;
  /** Absent on other systems. */
  readonly mac: Pick<MacServices, 'getDefault' | 'setDefault'> | undefined;
}): boolean {
  if (!mac || !isPackaged || !isOfficialDistribution(buildInfo)) return false;
  try {
    mac.setDefault(SQUIRREL_DIRECT_CONTENTS_WRITE_KEY, true);
    const stored = mac.getDefault(SQUIRREL_DIRECT_CONTENTS_WRITE_KEY);
    if ((stored ?? true) !== true) throw new Error('The setting did not take effect.');
  } catch (error) {
    // The app works without it; only its updates may fail.
    console.error(
      `Could not enable ${SQUIRREL_DIRECT_CONTENTS_WRITE_KEY} for the current user`,
      error,
    );
    return false;
  }
  console.log(
    `[Corvane updates] Enabled ${SQUIRREL_DIRECT_CONTENTS_WRITE_KEY} for user-owned App updates.`,
  );
  return true;
}
