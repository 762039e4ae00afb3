import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { isRecord } from '../../../../public/json-value.js';
import {
  BUILD_INFO_FILENAME,
  LEGACY_BUILD_INFO_FILENAMES,
  normalizeBuildInfo,
} from '../../../build-info.js';
import type { BuildInfo } from '../../../types/build-info.js';
import { startDetachedProcess } from '../../processes.js';
import type { UpdateCachePaths } from '../cache-paths.js';
import {
  type DevelopmentHandoffReceipt,
  developmentHandoffReceiptForManifest,
  developmentHandoffReceiptMatchesBuild,
  sameDevelopmentHandoffReceipt,
} from '../development-handoff.js';
import { downloadArchive, type ZipArtifact, zipArtifact } from '../download.js';
import { createSingleRuns } from '../single-run.js';
import type { UpdateManifest } from '../types.js';
import {
  MAC_EXECUTABLE_NAMES,
  OFFICIAL_MAC_BUNDLE_ID,
  OFFICIAL_MAC_EXECUTABLE_NAME,
  readMacAppBundleId,
  readMacAppExecutableName,
  readMacAppVersion,
  runMacTool,
  type RunTool,
  verifySignedMacApp,
} from './app-bundle.js';
import { requireReplaceable } from './app-contents.js';
import {
  type HandoffReady,
  isAppBundleName,
  macDevelopmentHandoffCachePaths,
  normalizeHandoffReady,
  readHandoffReady,
  requireAppFolder,
  requireReceipt,
} from './handoff-ready.js';

const INSTALLER = fileURLToPath(new URL('./handoff-installer.js', import.meta.url));

export interface PreparedHandoffUpdate {
  readonly version: string;
  readonly handoff: DevelopmentHandoffReceipt;
  readonly readyFile: string;
}

interface InspectedMacApp {
  readonly bundleId: string;
  readonly executableName: string;
  readonly version: string;
  readonly buildInfo: BuildInfo;
}

interface HandoffPreparation {
  readonly manifest: UpdateManifest;
  readonly handoff: DevelopmentHandoffReceipt;
  readonly userDataDir: string;
  readonly targetAppPath: string;
  readonly launchArgs?: readonly string[];
  readonly fetchFn?: typeof fetch;
  readonly run?: RunTool;
}

const preparations = createSingleRuns<PreparedHandoffUpdate>();

/** The bundle that a running program belongs to. */
export function macAppBundlePathFromExecutable(executable = process.execPath): string {
  const resolved = path.resolve(executable);
  const bundle = path.dirname(path.dirname(path.dirname(resolved)));
  const expected = path.join(bundle, 'Contents', 'MacOS', path.basename(resolved));
  if (resolved === expected && MAC_EXECUTABLE_NAMES.includes(path.basename(resolved)))
    return bundle;
  throw new Error(`Corvane is not running from a macOS App bundle: ${resolved}`);
}

async function readBuildInfo(appPath: string): Promise<BuildInfo> {
  const archive = path.join(appPath, 'Contents', 'Resources', 'app.asar');
  for (const name of [BUILD_INFO_FILENAME, ...LEGACY_BUILD_INFO_FILENAMES]) {
    const text = await readFile(path.join(archive, name), 'utf8').catch(() => null);
    const content: unknown = text === null ? null : JSON.parse(text);
    if (isRecord(content)) return normalizeBuildInfo(content);
  }
  throw new Error('The official Corvane App does not contain build identity metadata.');
}

export async function inspectOfficialMacApp(
  appPath: string,
  run: RunTool = runMacTool,
): Promise<InspectedMacApp> {
  await verifySignedMacApp(appPath, { expectedBundleId: OFFICIAL_MAC_BUNDLE_ID, run });
  const buildInfo = await readBuildInfo(appPath);
  const bundleId = await readMacAppBundleId(appPath, run);
  const executableName = await readMacAppExecutableName(appPath, run);
  return { bundleId, executableName, version: await readMacAppVersion(appPath, run), buildInfo };
}

async function requireIdentity(
  appPath: string,
  handoff: DevelopmentHandoffReceipt,
  run: RunTool,
): Promise<void> {
  const { bundleId, executableName, version, buildInfo } = await inspectOfficialMacApp(
    appPath,
    run,
  );
  const isChosen =
    bundleId === OFFICIAL_MAC_BUNDLE_ID &&
    executableName === OFFICIAL_MAC_EXECUTABLE_NAME &&
    version === handoff.version &&
    !buildInfo.dev &&
    developmentHandoffReceiptMatchesBuild(handoff, buildInfo, handoff.platform);
  if (!isChosen)
    throw new Error('The signed internal App does not match the handoff target identity.');
}

function requireArtifact(manifest: UpdateManifest): ZipArtifact {
  const artifact = zipArtifact(manifest);
  const isWeb = artifact && /^https?:$/.test(URL.parse(artifact.url)?.protocol ?? '');
  if (!isWeb || artifact.size === 0) {
    throw new Error('The internal manifest is missing a valid macOS ZIP artifact.');
  }
  return artifact;
}

/** Deletes only what the cache itself may hold. The system's tool also deletes packed code. */
export async function removeHandoffFolder(folder: string, run: RunTool): Promise<void> {
  if (!/[/\\]updates[/\\]development-handoff(?:[/\\][\w.-]{1,256})?$/.test(path.resolve(folder))) {
    throw new Error(`Refusing to remove an unexpected update path: ${folder}`);
  }
  await run('/bin/rm', ['-rf', path.resolve(folder)]);
}

async function findExtractedApp(extractRoot: string): Promise<string> {
  const entries = await readdir(extractRoot, { withFileTypes: true });
  const apps = entries.filter((entry) => entry.isDirectory() && entry.name.endsWith('.app'));
  const [app, ...others] = apps;
  if (!app || others.length > 0 || !isAppBundleName(app.name)) {
    throw new Error('The internal archive does not contain one complete macOS App.');
  }
  return requireAppFolder('extracted', path.join(extractRoot, app.name));
}

/** Null unless the cache holds this very build, still whole and signed. */
async function readPrepared(
  { handoff, targetAppPath }: HandoffPreparation,
  { readyFile }: UpdateCachePaths,
  run: RunTool,
): Promise<PreparedHandoffUpdate | null> {
  try {
    const ready = await readHandoffReady(readyFile);
    const isSame =
      ready.targetAppPath === targetAppPath &&
      sameDevelopmentHandoffReceipt(ready.handoff, handoff);
    if (!isSame) return null;
    await requireIdentity(ready.sourceAppPath, handoff, run);
    return { version: handoff.version, handoff, readyFile };
  } catch {
    return null;
  }
}

async function prepareOnce(
  preparation: HandoffPreparation & Required<Pick<HandoffPreparation, 'fetchFn' | 'run'>>,
  artifact: ZipArtifact,
  cache: UpdateCachePaths,
): Promise<PreparedHandoffUpdate> {
  const {
    manifest,
    handoff,
    userDataDir,
    targetAppPath,
    launchArgs = [],
    fetchFn,
    run,
  } = preparation;
  if (!sameDevelopmentHandoffReceipt(developmentHandoffReceiptForManifest(manifest), handoff)) {
    throw new Error('The macOS development handoff manifest identity changed.');
  }
  const reusable = await readPrepared(preparation, cache, run);
  if (reusable) return reusable;

  const { updateRoot, versionRoot, archivePath, extractRoot, readyFile } = cache;
  await removeHandoffFolder(updateRoot, run);
  await mkdir(versionRoot, { recursive: true, mode: 0o700 });
  try {
    await downloadArchive(artifact, cache, { name: 'macOS development handoff', fetchFn });
    await mkdir(extractRoot, { mode: 0o700 });
    await run('ditto', ['-x', '-k', archivePath, extractRoot]);
    const sourceAppPath = await findExtractedApp(extractRoot);
    await requireIdentity(sourceAppPath, handoff, run);
    const written: HandoffReady = {
      schemaVersion: 1,
      handoff,
      sourceAppPath,
      targetAppPath,
      userDataDir: path.resolve(userDataDir),
      launchArgs,
    };
    const ready = await normalizeHandoffReady(written, readyFile);
    await writeFile(readyFile, `${JSON.stringify(ready, null, 2)}\n`, { flag: 'wx', mode: 0o600 });
  } catch (error) {
    await removeHandoffFolder(versionRoot, run).catch(() => undefined);
    throw error;
  }
  return { version: handoff.version, handoff, readyFile };
}

/** Gets the internal build ready that a development build hands itself over to. */
export async function prepareMacDevelopmentHandoffUpdate(
  options: HandoffPreparation,
): Promise<PreparedHandoffUpdate> {
  const { launchArgs = process.argv.slice(1), fetchFn = fetch, run = runMacTool } = options;
  const handoff = requireReceipt(options.handoff);
  const targetAppPath = await requireAppFolder('installed', options.targetAppPath);
  await requireReplaceable(targetAppPath, tmpdir());
  const artifact = requireArtifact(options.manifest);
  const cache = macDevelopmentHandoffCachePaths({ userDataDir: options.userDataDir, handoff });
  const request = JSON.stringify([handoff, artifact, targetAppPath, launchArgs]);
  const preparation = { ...options, handoff, targetAppPath, launchArgs, fetchFn, run };
  return preparations.run(cache.updateRoot, request, () =>
    prepareOnce(preparation, artifact, cache),
  );
}

/** Starts the installer, which goes on once this process has ended. */
export async function launchMacDevelopmentHandoffUpdate({
  prepared: { readyFile },
  scriptModeVariable,
  currentProcessId = process.pid,
  start = startDetachedProcess,
}: {
  readonly prepared: Pick<PreparedHandoffUpdate, 'readyFile'>;
  readonly scriptModeVariable: string;
  readonly currentProcessId?: number;
  readonly start?: typeof startDetachedProcess;
}): Promise<void> {
  const args = ['--install-ready', readyFile, '--wait-pid', String(currentProcessId)];
  args.push('--script-mode-variable', scriptModeVariable);
  await start(process.execPath, [INSTALLER, ...args], {
    env: { ...process.env, [scriptModeVariable]: '1' },
  });
}
