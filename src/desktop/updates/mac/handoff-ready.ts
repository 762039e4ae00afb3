import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { type UpdateCachePaths, updateCachePaths } from '../cache-paths.js';
import {
  type DevelopmentHandoffReceipt,
  normalizeDevelopmentHandoffReceipt,
} from '../development-handoff.js';
import { isInside, macAppFolder } from './app-contents.js';

const APP_BUNDLE_NAMES: readonly string[] = ['Corvane.app', 'Pallisk.app', 'Tessen.app'];
const MAX_ARGUMENTS = 64;
const MAX_ARGUMENT_LENGTH = 4096;

/** What the installer reads once the app has ended. */
export interface HandoffReady {
  readonly schemaVersion: 1;
  readonly handoff: DevelopmentHandoffReceipt;
  readonly sourceAppPath: string;
  readonly targetAppPath: string;
  readonly userDataDir: string;
  readonly launchArgs: readonly string[];
}

export function requireReceipt(value: unknown): DevelopmentHandoffReceipt {
  const receipt = normalizeDevelopmentHandoffReceipt(value);
  // Its build names a folder.
  if (receipt && /[^.]/.test(receipt.buildId)) return receipt;
  throw new Error('Invalid macOS development handoff receipt.');
}

export function macDevelopmentHandoffCachePaths({
  userDataDir,
  handoff,
}: {
  readonly userDataDir: string;
  readonly handoff: unknown;
}): UpdateCachePaths {
  if (userDataDir.trim() === '') throw new Error('userDataDir is required.');
  const updateRoot = path.resolve(userDataDir, 'updates', 'development-handoff');
  return updateCachePaths(updateRoot, requireReceipt(handoff).buildId);
}

export function isAppBundleName(name: string): boolean {
  return APP_BUNDLE_NAMES.includes(name);
}

export async function requireAppFolder(label: string, appPath: unknown): Promise<string> {
  const folder = await macAppFolder(label, trimmedText(appPath));
  if (path.extname(folder) === '.app') return folder;
  throw new Error(`Expected a non-symlink ${label} App directory: ${folder}`);
}

/** Believes nothing that is not exactly where and as this app would have written it. */
export async function normalizeHandoffReady(
  value: unknown,
  readyFile: string,
): Promise<HandoffReady> {
  if (!isRecord(value)) throw new Error('Invalid macOS development handoff ready payload.');
  const handoff = requireReceipt(value.handoff);
  const userDataDir = path.resolve(trimmedText(value.userDataDir));
  const cache = macDevelopmentHandoffCachePaths({
    userDataDir: trimmedText(value.userDataDir),
    handoff,
  });
  if (cache.readyFile !== path.resolve(readyFile)) {
    throw new Error('Invalid macOS development handoff ready path.');
  }
  const sourceAppPath = await requireAppFolder('source', value.sourceAppPath);
  const targetAppPath = await requireAppFolder('target', value.targetAppPath);
  const isExtracted =
    path.dirname(sourceAppPath) === cache.extractRoot &&
    isAppBundleName(path.basename(sourceAppPath));
  if (!isExtracted || isInside(targetAppPath, cache.updateRoot)) {
    throw new Error('Invalid macOS development handoff App path.');
  }
  const launchArgs = Array.isArray(value.launchArgs) ? value.launchArgs.map(String) : [];
  if (
    launchArgs.length > MAX_ARGUMENTS ||
    launchArgs.some(({ length }) => length > MAX_ARGUMENT_LENGTH)
  ) {
    throw new Error('Invalid macOS development handoff launch arguments.');
  }
  return { schemaVersion: 1, handoff, sourceAppPath, targetAppPath, userDataDir, launchArgs };
}

export async function readHandoffReady(readyFile: string): Promise<HandoffReady> {
  return normalizeHandoffReady(JSON.parse(await readFile(readyFile, 'utf8')), readyFile);
}
