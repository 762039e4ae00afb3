import type * as fs from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type Entry, openPromise } from 'yauzl';

const FILE_TYPE = 0o170000;
const LINK = 0o120000;

function isLink({ externalFileAttributes }: Entry): boolean {
  return ((externalFileAttributes >>> 16) & FILE_TYPE) === LINK;
}

/**
 * Unpacks a ZIP archive. One that would write beside the folder is refused before anything is
 * written: the archive's reader fails on absolute names, drives and "..", links are left to us.
 */
export async function unzip(
  archive: string,
  { folder, files }: { readonly folder: string; readonly files: typeof fs },
): Promise<void> {
  const zip = await openPromise(archive, { autoClose: false, lazyEntries: true });
  try {
    const entries: Entry[] = [];
    for await (const entry of zip.eachEntry()) entries.push(entry);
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
  } finally {
    zip.close();
  }
}
