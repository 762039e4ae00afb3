import { readFile } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { treeFileCanShowDocumentTitle } from '../../../public/tree-file-title.js';
import { extractDocumentTitle } from '../../content/markdown/document-title.js';
import { readAll } from '../read-all.js';
import { readHead } from '../read-head.js';
import type { RepositoryFileRecord } from './file-record.js';

const TREE_TITLE_FULL_READ_MAX_BYTES = 2 * 1024 * 1024;
const TREE_TITLE_PREFIX_BYTES = 256 * 1024;

interface CachedTitle {
  /** Size and times of the file that the title was read from. */
  readonly signature: string;
  readonly title: string;
}

/** The page polls the tree, so titles are read only of files that changed. */
const titlesByRepository = new Map<string, Map<string, CachedTitle>>();

/** Takes less than half the time of its namesake in `node:fs/promises`. */
const readText = promisify(readFile);

async function readTitleSource(file: string, size: number | null): Promise<string> {
  if (size === null || size <= TREE_TITLE_FULL_READ_MAX_BYTES) return readText(file, 'utf8');
  return (await readHead(file, TREE_TITLE_PREFIX_BYTES)).toString('utf8');
}

async function readTitle(repoRoot: string, record: RepositoryFileRecord): Promise<string> {
  try {
    return extractDocumentTitle(
      await readTitleSource(path.join(repoRoot, record.path), record.size),
    );
  } catch {
    return '';
  }
}

function signatureOf({ size, mtimeMs, ctimeMs }: RepositoryFileRecord): string {
  return `${size}:${mtimeMs}:${ctimeMs}`;
}

/** The records, Markdown files with the titles that the tree shows for them. */
export async function attachDocumentTitles(
  repoRoot: string,
  records: readonly RepositoryFileRecord[],
): Promise<RepositoryFileRecord[]> {
  const cache = titlesByRepository.get(repoRoot) ?? new Map<string, CachedTitle>();
  titlesByRepository.set(repoRoot, cache);
  const candidates = records.filter(treeFileCanShowDocumentTitle);

  const changed = candidates.filter(
    (record) => cache.get(record.path)?.signature !== signatureOf(record),
  );
  await readAll(changed, async (record) => {
    const title = await readTitle(repoRoot, record);
    cache.set(record.path, { signature: signatureOf(record), title });
  });

  if (cache.size > candidates.length) {
    const present = new Set(candidates.map((record) => record.path));
    for (const filePath of cache.keys()) if (!present.has(filePath)) cache.delete(filePath);
  }
  return records.map((record) => {
    const title = cache.get(record.path)?.title;
    return title ? { ...record, title } : record;
  });
}
