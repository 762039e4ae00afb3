import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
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

// Synchronous, since every start waits for it: a few hundred small files, read in parallel, take
// several times as long.
function filesUnder(appRoot: string, relativePath: string): RuntimeFile[] {
  const absolutePath = path.join(appRoot, relativePath);
  const status = statSync(absolutePath, { throwIfNoEntry: false });
  if (status?.isFile()) {
    return [{ absolutePath, relativePath, size: status.size, modifiedAt: status.mtimeMs }];
  }
  if (!status?.isDirectory()) return [];
  return readdirSync(absolutePath)
    .filter((name) => !SKIPPED_NAMES.has(name))
    .flatMap((name) => filesUnder(appRoot, path.join(relativePath, name)));
}

function runtimeFiles(appRoot: string): RuntimeFile[] {
  return RUNTIME_ENTRIES.flatMap((entry) => filesUnder(appRoot, entry)).sort((one, other) =>
    one.relativePath < other.relativePath ? -1 : 1,
  );
}

function fingerprintOf(parts: Iterable<string | Uint8Array>): string {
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

function fingerprintFiles(files: readonly RuntimeFile[]): ToolFingerprint {
  return {
    fingerprint: fingerprintOf(
      files.flatMap((file) => [file.relativePath, readFileSync(file.absolutePath)]),
    ),
    statFingerprint: statFingerprintOf(files),
    files: files.map((file) => file.relativePath),
  };
}

export async function toolFingerprint({ appRoot = APP_ROOT } = {}): Promise<ToolFingerprint> {
  return fingerprintFiles(runtimeFiles(appRoot));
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
        const files = runtimeFiles(appRoot);
        // While an update has taken the program away, there is nothing that could start anew.
        if (files.length > 0 && statFingerprintOf(files) !== current.statFingerprint) {
          current = fingerprintFiles(files);
        }
      }
      const { fingerprint } = current;
      return { fingerprint, startupFingerprint, stale: fingerprint !== startupFingerprint };
    },
  };
}
