import path from 'node:path';
import { treeFileCanShowDocumentTitle } from '../../../public/tree-file-title.js';
import { extractDocumentTitle } from '../../content/markdown/document-title.js';
import { readFile } from '../read-file.js';
import { readHead } from '../read-head.js';
import { createFileMemory } from './file-memory.js';
import type { RepositoryFileRecord } from './file-record.js';

const TREE_TITLE_FULL_READ_MAX_BYTES = 2 * 1024 * 1024;
const TREE_TITLE_PREFIX_BYTES = 256 * 1024;

async function readTitleSource(file: string, size: number | null): Promise<string> {
  if (size === null || size <= TREE_TITLE_FULL_READ_MAX_BYTES) return readFile(file, 'utf8');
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

const rememberTitles = createFileMemory(readTitle);

/** The records, Markdown files with the titles that the tree shows for them. */
export async function attachDocumentTitles(
  repoRoot: string,
  records: readonly RepositoryFileRecord[],
): Promise<RepositoryFileRecord[]> {
  const titleOf = await rememberTitles(repoRoot, records.filter(treeFileCanShowDocumentTitle));
  return records.map((record) => {
    const title = titleOf(record.path);
    return title ? { ...record, title } : record;
  });
}
