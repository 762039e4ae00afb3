import * as fs from 'node:fs';
import path from 'node:path';
import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { isCorvaneLink } from '../../../product-identity.js';
import { compareAppVersions, isAppVersionNewer, validSemanticVersion } from '../../../versions.js';
import { replaceFile } from '../../files.js';
import { startDetachedProcess } from '../../processes.js';
import { type UpdateCachePaths, updateCachePaths } from '../cache-paths.js';
import { downloadArchive, type ZipArtifact, zipArtifact } from '../download.js';
import { createSingleRuns } from '../single-run.js';
import type { UpdateManifest } from '../types.js';
import { WINDOWS_EXECUTABLE } from './layout.js';
import { packedVersion } from './packed-version.js';
import { isUnpacked, unzip } from './unzip.js';
import { WINDOWS_UPDATE_WAIT_ARGUMENT, withoutWindowsUpdateArguments } from './update-arguments.js';

type Files = typeof fs;

interface WindowsUpdateArtifact extends ZipArtifact {
  readonly version: string;
}

export interface PreparedWindowsUpdate {
  readonly version: string;
  readonly sha256: string;
  readonly archivePath: string;
  /** The folder of the unpacked app. */
  readonly sourceRoot: string;
  readonly executable: string;
}

const preparations = createSingleRuns<PreparedWindowsUpdate>();
const cleanups = createSingleRuns<boolean>();

function updateRootIn(localAppData: string): string {
  return path.join(localAppData, 'Corvane', 'updates');
}

/** A version names a folder, so it must not lead out of the cache. */
function safeVersion(version: string): string {
  const text = version.trim();
  if (!/^[a-z\d][a-z\d.+-]*$/i.test(text)) throw new Error('Invalid Windows update version.');
  return text;
}

export function windowsUpdateCachePaths({
  localAppData,
  version,
}: {
  readonly localAppData: string;
  readonly version: string;
}): UpdateCachePaths {
  return updateCachePaths(updateRootIn(localAppData), safeVersion(version));
}

function windowsUpdateArtifact(manifest: UpdateManifest): WindowsUpdateArtifact {
  const version = trimmedText(manifest.version);
  const zip = zipArtifact(manifest);
  if (!zip || version === '') {
    throw new Error('Windows update manifest is missing a valid ZIP artifact.');
  }
  return { version, ...zip };
}

function safeExtractedSourceRoot(extractRoot: string, sourceDirectory: string): string {
  const root = path.resolve(extractRoot);
  const source = path.resolve(root, sourceDirectory || '.');
  if (source === root || source.startsWith(root + path.sep)) return source;
  throw new Error('Invalid Windows update cache path.');
}

function preparedUpdate(
  { version, sha256 }: WindowsUpdateArtifact,
  { archivePath, extractRoot }: UpdateCachePaths,
  sourceDirectory: string,
): PreparedWindowsUpdate {
  const sourceRoot = safeExtractedSourceRoot(extractRoot, sourceDirectory);
  const executable = path.join(sourceRoot, WINDOWS_EXECUTABLE);
  return { version, sha256, archivePath, sourceRoot, executable };
}

/** Null unless the cache holds exactly this release. */
async function readPreparedUpdate(
  artifact: WindowsUpdateArtifact,
  paths: UpdateCachePaths,
  files: Files,
): Promise<PreparedWindowsUpdate | null> {
  try {
    const ready: unknown = JSON.parse(await files.promises.readFile(paths.readyFile, 'utf8'));
    if (!isRecord(ready) || typeof ready.sourceDirectory !== 'string') return null;
    if (ready.version !== artifact.version || ready.sha256 !== artifact.sha256) return null;
    const prepared = preparedUpdate(artifact, paths, ready.sourceDirectory);
    const isWhole = await isUnpacked(paths.archivePath, { folder: paths.extractRoot, files });
    return isWhole && files.existsSync(prepared.executable) ? prepared : null;
  } catch {
    return null;
  }
}

async function findExtractedWindowsApp(extractRoot: string, files: Files): Promise<string> {
  const holdsApp = (folder: string) =>
    files.existsSync(path.join(extractRoot, folder, WINDOWS_EXECUTABLE));
  if (holdsApp('')) return '';
  const entries = await files.promises.readdir(extractRoot, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  const [folder, ...others] = folders.filter(holdsApp);
  if (folder === undefined || others.length > 0) {
    throw new Error('Windows update archive does not contain one complete Corvane app directory.');
  }
  return folder;
}

/** Not newer than what runs, a package would only start that again, at every quit. */
async function requireVersion(version: string, app: string, files: Files): Promise<void> {
  const archive = path.join(app, 'resources', 'app.asar');
  const found = files.existsSync(archive) ? await packedVersion(archive, files) : '';
  if (found !== '' && compareAppVersions(found, version) !== 0) {
    throw new Error(`The package of Corvane ${version} holds Corvane ${found}.`);
  }
}

async function removeEntries(
  folder: string,
  files: Files,
  isKept: (name: string) => boolean,
): Promise<void> {
  const names = await files.promises.readdir(folder);
  const removals = names
    .filter((name) => !isKept(name))
    .map((name) => files.promises.rm(path.join(folder, name), { recursive: true, force: true }));
  const results = await Promise.allSettled(removals);
  const failed = results.find((result) => result.status === 'rejected');
  if (failed) throw failed.reason;
}

async function prepareOnce(
  artifact: WindowsUpdateArtifact,
  paths: UpdateCachePaths,
  { fetchFn, files }: { readonly fetchFn: typeof fetch; readonly files: Files },
): Promise<PreparedWindowsUpdate> {
  const { updateRoot, versionRoot, extractRoot } = paths;
  const reusable = await readPreparedUpdate(artifact, paths, files);
  if (reusable) {
    await removeEntries(updateRoot, files, (name) => name === path.basename(versionRoot));
    return reusable;
  }
  await files.promises.rm(updateRoot, { recursive: true, force: true });
  await files.promises.mkdir(versionRoot, { recursive: true });
  try {
    await downloadArchive(artifact, paths, { name: 'Windows update', fetchFn });
    await files.promises.mkdir(extractRoot);
    await unzip(paths.archivePath, { folder: extractRoot, files });
    const sourceDirectory = await findExtractedWindowsApp(extractRoot, files);
    const { version, sha256 } = artifact;
    await requireVersion(version, path.join(extractRoot, sourceDirectory), files);
    const ready = JSON.stringify({ version, sha256, sourceDirectory }, null, 2);
    await replaceFile(paths.readyFile, `${ready}\n`);
    return preparedUpdate(artifact, paths, sourceDirectory);
  } catch (error) {
    const removal = files.promises.rm(versionRoot, { recursive: true, force: true });
    await removal.catch(() => undefined);
    throw error;
  }
}

/** Gets a release ready beside the installation, so that a quit only has to start it. */
export async function prepareWindowsAppUpdate({
  manifest,
  localAppData = process.env['LOCALAPPDATA'] ?? '',
  fetchFn = fetch,
  files = fs,
}: {
  readonly manifest: UpdateManifest;
  readonly localAppData?: string;
  readonly fetchFn?: typeof fetch;
  /** The shell's own see a packed app as the one file that it is. */
  readonly files?: Files;
}): Promise<PreparedWindowsUpdate> {
  const artifact = windowsUpdateArtifact(manifest);
  if (localAppData === '') {
    throw new Error('Windows update cache is unavailable because LOCALAPPDATA is missing.');
  }
  const paths = windowsUpdateCachePaths({ localAppData, version: artifact.version });
  return preparations.run(paths.updateRoot, JSON.stringify(artifact), async () => {
    await cleanups.settled(paths.updateRoot);
    return prepareOnce(artifact, paths, { fetchFn, files });
  });
}

/**
 * An antivirus program may have taken a file meanwhile. Windows starts what is left of an app, and that
 * ends before it can say or start anything.
 */
export async function requireWholeWindowsUpdate(
  { version, archivePath }: PreparedWindowsUpdate,
  files: Files,
): Promise<void> {
  const localAppData = process.env['LOCALAPPDATA'] ?? '';
  const { extractRoot } = windowsUpdateCachePaths({ localAppData, version });
  if (await isUnpacked(archivePath, { folder: extractRoot, files })) return;
  throw new Error(`The package of Corvane ${version} has lost a file.`);
}

/** Starts the new version, which waits for this process to end and then installs itself. */
export async function windowsPreparedUpdateLaunch({
  prepared,
  currentProcessId = process.pid,
  args = process.argv.slice(1),
  spawnProcess = startDetachedProcess,
}: {
  readonly prepared: PreparedWindowsUpdate;
  readonly currentProcessId?: number;
  readonly args?: readonly string[];
  readonly spawnProcess?: (program: string, args: readonly string[]) => Promise<unknown>;
}): Promise<void> {
  // The link was opened by this run: the next one should not open it again.
  const kept = withoutWindowsUpdateArguments(args).filter((argument) => !isCorvaneLink(argument));
  const wait = `${WINDOWS_UPDATE_WAIT_ARGUMENT}${currentProcessId}`;
  await spawnProcess(prepared.executable, [wait, ...kept]);
}

const byName = new Intl.Collator('en');

/** The folder of the newest version beyond the running one. */
function folderToKeep(names: readonly string[], currentVersion: string): string | undefined {
  return names
    .filter((name) => validSemanticVersion(name) && isAppVersionNewer(name, currentVersion))
    .sort((one, other) => compareAppVersions(one, other) || byName.compare(one, other))
    .at(-1);
}

async function cleanupOnce(
  updateRoot: string,
  currentVersion: string,
  files: Files,
): Promise<boolean> {
  try {
    if (currentVersion === '') {
      await files.promises.rm(updateRoot, { recursive: true, force: true });
      return true;
    }
    if (!validSemanticVersion(currentVersion)) return false;
    const entries = await files.promises.readdir(updateRoot, { withFileTypes: true });
    const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
    const kept = folderToKeep(folders, currentVersion);
    await removeEntries(updateRoot, files, (name) => name === kept);
    return true;
  } catch {
    return !files.existsSync(updateRoot);
  }
}

/** Removes the packages that nobody will install any more; answers whether all of them are gone. */
export async function cleanupWindowsUpdateCache({
  localAppData = process.env['LOCALAPPDATA'] ?? '',
  currentVersion,
  files = fs,
}: {
  readonly localAppData?: string;
  readonly currentVersion: string;
  readonly files?: Files;
}): Promise<boolean> {
  if (localAppData === '') return false;
  const updateRoot = updateRootIn(localAppData);
  return cleanups.run(updateRoot, 'cleanup', async () => {
    await preparations.settled(updateRoot);
    return cleanupOnce(updateRoot, currentVersion, files);
  });
}
