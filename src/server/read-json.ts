import { readFile } from 'node:fs/promises';

/** What a file says as JSON; null where none can be read. */
export async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch {
    return null;
  }
}
