import type * as fs from 'node:fs';
import { isRecord, trimmedText } from '../../../../public/json-value.js';

/**
 * The version in an app's packed code; empty where it does not tell. The shell could read it as a
 * folder, but keeps the file open from then on, and Windows could not delete it any more.
 */
export async function packedVersion(archive: string, files: typeof fs): Promise<string> {
  const file = await files.promises.open(archive);
  try {
    const { size } = await file.stat();
    const read = async (start: number, length: number) => {
      if (start + length > size) throw new RangeError('This is no packed code.');
      const { buffer } = await file.read(Buffer.alloc(length), 0, length, start);
      return buffer;
    };
    // Four numbers, a list of all files, then their contents.
    const sizes = await read(0, 16);
    const list: unknown = JSON.parse(String(await read(16, sizes.readUInt32LE(12))));
    const entries = isRecord(list) && isRecord(list.files) ? list.files : {};
    const entry = isRecord(entries['package.json']) ? entries['package.json'] : {};
    const start = 8 + sizes.readUInt32LE(4) + Number(entry.offset);
    const manifest: unknown = JSON.parse(String(await read(start, Number(entry.size))));
    return isRecord(manifest) ? trimmedText(manifest.version) : '';
  } catch {
    return '';
  } finally {
    await file.close();
  }
}
