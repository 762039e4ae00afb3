import { readAll } from '../read-all.js';
import type { RepositoryFileRecord } from './file-record.js';

function signatureOf({ size, mtimeMs, ctimeMs }: RepositoryFileRecord): string {
  return `${size}:${mtimeMs}:${ctimeMs}`;
}

/**
 * Reads something of each file and remembers it until the file changes: the page polls, and most
 * files are as they were.
 */
export function createFileMemory<Value>(
  read: (repoRoot: string, record: RepositoryFileRecord) => Promise<Value>,
): (
  repoRoot: string,
  records: readonly RepositoryFileRecord[],
) => Promise<(path: string) => Value | undefined> {
  const repositories = new Map<string, Map<string, { signature: string; value: Value }>>();
  return async (repoRoot, records) => {
    const files = repositories.get(repoRoot) ?? new Map();
    repositories.set(repoRoot, files);
    const changed = records.filter(
      (record) => files.get(record.path)?.signature !== signatureOf(record),
    );
    await readAll(changed, async (record) => {
      const value = await read(repoRoot, record);
      files.set(record.path, { signature: signatureOf(record), value });
    });
    if (files.size > records.length) {
      const present = new Set(records.map(({ path }) => path));
      for (const path of files.keys()) if (!present.has(path)) files.delete(path);
    }
    return (path) => files.get(path)?.value;
  };
}
