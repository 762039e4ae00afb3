import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { isRecord, trimmedText } from '../../../public/json-value.js';
import { moveWhenFree } from '../files.js';
import type { UpdateCachePaths } from './cache-paths.js';
import type { UpdateManifest } from './types.js';

/** The package of a release, and what it must be once it is here. */
export interface ZipArtifact {
  readonly url: string;
  /** Lower case. */
  readonly sha256: string;
  /** 0 where the feed doesn't tell it. */
  readonly size: number;
}

/** Null when the manifest names none, or not enough to check it. */
export function zipArtifact({ files }: UpdateManifest): ZipArtifact | null {
  const zip = isRecord(files) ? files.zip : undefined;
  if (!isRecord(zip)) return null;
  const url = trimmedText(zip.url);
  const sha256 = trimmedText(zip.sha256).toLowerCase();
  const size = Number(zip.size ?? 0);
  const isUsable = url !== '' && /^[0-9a-f]{64}$/.test(sha256) && Number.isSafeInteger(size);
  return isUsable && size >= 0 ? { url, sha256, size } : null;
}

interface DownloadOptions {
  /** Begins every failure, as in "Windows update". */
  readonly name: string;
  readonly fetchFn: typeof fetch;
}

/** The archive gets its own name only when it is the right one. */
export async function downloadArchive(
  { url, sha256, size }: ZipArtifact,
  { archivePartialPath, archivePath }: UpdateCachePaths,
  { name, fetchFn }: DownloadOptions,
): Promise<void> {
  const response = await fetchFn(url);
  if (!response.ok) throw new Error(`${name} download failed: HTTP ${response.status}`);
  if (!response.body) throw new Error(`${name} download returned an empty response.`);
  const digest = createHash('sha256');
  let received = 0;
  await pipeline(
    Readable.fromWeb(response.body),
    async function* measure(chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        digest.update(chunk);
        received += chunk.byteLength;
        yield chunk;
      }
    },
    createWriteStream(archivePartialPath, { mode: 0o600 }),
  );
  if (digest.digest('hex') !== sha256) throw new Error(`${name} SHA-256 verification failed.`);
  if (size > 0 && received !== size) throw new Error(`${name} file size verification failed.`);
  await moveWhenFree(archivePartialPath, archivePath);
}
