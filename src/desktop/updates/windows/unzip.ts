import type * as fs from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type Entry, openPromise, type ZipFile } from 'yauzl';

const FILE_TYPE = 0o170000;
const LINK = 0o120000;

function isLink({ externalFileAttributes }: Entry): boolean {
  return ((externalFileAttributes >>> 16) & FILE_TYPE) === LINK;
}

async function withArchive<Result>(
  archive: string,
  work: (entries: readonly Entry[], zip: ZipFile) => Result,
): Promise<Awaited<Result>> {
  const zip = await openPromise(archive, { autoClose: false, lazyEntries: true });
  try {
    const entries: Entry[] = [];
    for await (const entry of zip.eachEntry()) entries.push(entry);
    return await work(entries, zip);
  } finally {
    zip.close();
  }
}

interface UnpackedFolder {
  readonly folder: string;
  readonly files: typeof fs;
}

/**
 * Unpacks a ZIP archive. One that would write beside the folder is refused before anything is
 * written: the archive's reader fails on absolute names, drives and "..", links are left to us.
 */
export async function unzip(archive: string, { folder, files }: UnpackedFolder): Promise<void> {
  await withArchive(archive, async (entries, zip) => {
    const link = entries.find(isLink);
    if (link) throw new Error(`The archive holds a link: ${link.fileName}`);
    for (const entry of entries) {
      const target = path.join(folder, entry.fileName);
      if (entry.fileName.endsWith('/')) {
        await files.promises.mkdir(target, { recursive: true });
        continue;
      }
      await files.promises.mkdir(path.dirname(target), { recursive: true });
      await pipeline(await zip.openReadStreamPromise(entry), files.createWriteStream(target));
    }
  });
}

/** Whether the folder still holds all of the archive: antivirus programs take single files away. */
export function isUnpacked(archive: string, { folder, files }: UnpackedFolder): Promise<boolean> {
  return withArchive(archive, (entries) =>
    entries.every(({ fileName, uncompressedSize }) => {
      const entry = files.statSync(path.join(folder, fileName), { throwIfNoEntry: false });
      return entry?.isDirectory() || entry?.size === uncompressedSize;
    }),
  );
}
