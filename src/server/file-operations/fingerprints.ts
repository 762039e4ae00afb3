import type { Stats } from 'node:fs';
import { sha256 } from '../hashes.js';
import { operationError } from './operation-errors.js';
import type { ReferencePlan } from './reference-plan.js';

/** What tells one state of an entry from another. */
export function entryFingerprint({ dev, ino, mode, size, mtimeMs }: Stats): object {
  return { dev, ino, mode, size, mtimeMs };
}

export function referenceFingerprint({ files }: ReferencePlan): object {
  return files.map(({ path, sourceHash, replacements }) => ({ path, sourceHash, replacements }));
}

export function operationFingerprint(inspected: object): string {
  return sha256(JSON.stringify(inspected));
}

/** The user confirms what a preview showed; anything else must be shown first. */
export function assertCurrentFingerprint(current: string, confirmed: string, locale: string): void {
  if (confirmed !== current) throw operationError('file_operation_stale', locale);
}
