import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import path from 'node:path';
import { APP_ROOT } from './build-info.js';
import type { ToolVersionMonitor } from './types/tool-version.js';

const DEFAULT_MIN_CHECK_INTERVAL_MS = 30_000;

/** What a running program consists of, below its folder. */
const RUNTIME_ENTRIES = ['package.json', 'package-lock.json', 'src', 'public'];
const SKIPPED_NAMES = new Set(['.DS_Store', 'node_modules']);

interface RuntimeFile {
  readonly absolutePath: string;
  readonly relativePath: string;
  readonly size: number;
  readonly modifiedAt: number;
}

async function statIfPresent(file: string) {
  return stat(file).catch((error: unknown) => {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return null;
    throw error;
  });
}

async function filesUnder(appRoot: string, relativePath: string): Promise<RuntimeFile[]> {
  const absolutePath = path.join(appRoot, relativePath);
  const status = await statIfPresent(absolutePath);
  if (status?.isFile()) {
    return [{ absolutePath, relativePath, size: status.size, modifiedAt: status.mtimeMs }];
  }
  if (!status?.isDirectory()) return [];
  const names = (await readdir(absolutePath)).filter((name) => !SKIPPED_NAMES.has(name));
  return filesOf(
    appRoot,
    names.map((name) => path.join(relativePath, name)),
  );
}

async function filesOf(appRoot: string, entries: readonly string[]): Promise<RuntimeFile[]> {
  return (await Promise.all(entries.map((entry) => filesUnder(appRoot, entry)))).flat();
}

async function runtimeFiles(appRoot: string): Promise<RuntimeFile[]> {
  const files = await filesOf(appRoot, RUNTIME_ENTRIES);
  return files.sort((one, other) => (one.relativePath < other.relativePath ? -1 : 1));
}

function fingerprintOf(parts: readonly (string | Uint8Array)[]): string {
  const hash = createHash('sha256');
  for (const part of parts) hash.update(part).update('\0');
  return hash.digest('hex');
}

/** Sizes and times tell most changes without reading a file. */
function statFingerprintOf(files: readonly RuntimeFile[]): string {
  return fingerprintOf(
    files.flatMap((file) => [file.relativePath, String(file.size), String(file.modifiedAt)]),
  );
}

export interface ToolFingerprint {
  readonly fingerprint: string;
  readonly statFingerprint: string;
  readonly files: readonly string[];
}

async function fingerprintFiles(files: readonly RuntimeFile[]): Promise<ToolFingerprint> {
  const parts = await Promise.all(
    files.map(async (file) => [file.relativePath, await readFile(file.absolutePath)]),
  );
  return {
    fingerprint: fingerprintOf(parts.flat()),
    statFingerprint: statFingerprintOf(files),
    files: files.map((file) => file.relativePath),
  };
}

export async function toolFingerprint({ appRoot = APP_ROOT } = {}): Promise<ToolFingerprint> {
  return fingerprintFiles(await runtimeFiles(appRoot));
}

/** Tells whether the program's files changed since the monitor was made; it only looks when asked. */
export async function createToolVersionMonitor({
  appRoot = APP_ROOT,
  now = Date.now,
  minCheckIntervalMs = DEFAULT_MIN_CHECK_INTERVAL_MS,
} = {}): Promise<ToolVersionMonitor> {
  const startup = await toolFingerprint({ appRoot });
  const startupFingerprint = startup.fingerprint;
  let current = startup;
  let lastCheckAt = 0;

  return {
    startupFingerprint,
    async checkForUpdate({ force = false } = {}) {
      const time = now();
      if (force || time - lastCheckAt >= minCheckIntervalMs) {
        lastCheckAt = time;
        const files = await runtimeFiles(appRoot);
        if (statFingerprintOf(files) !== current.statFingerprint) {
          current = await fingerprintFiles(files);
        }
      }
      const { fingerprint } = current;
      return { fingerprint, startupFingerprint, stale: fingerprint !== startupFingerprint };
    },
  };
}
