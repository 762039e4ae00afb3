import { crc32 } from 'node:zlib';

interface ArchiveEntry {
  readonly name: string;
  readonly text: string;
  /** As Unix has it. */
  readonly mode?: number;
}

export const LINK_MODE = 0o120777;
const FILE_MODE = 0o100644;

/** Writes numbers of two or four bytes, one after the other. */
function bytes(...fields: readonly (readonly [size: 2 | 4, value: number])[]): Buffer {
  return Buffer.concat(
    fields.map(([size, value]) => {
      const field = Buffer.alloc(size);
      field.writeUIntLE(value, 0, size);
      return field;
    }),
  );
}

/** A ZIP archive with just these entries, also such as no program would write. */
export function zipArchive(entries: readonly ArchiveEntry[]): Buffer {
  const contents: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, text, mode = FILE_MODE } of entries) {
    const [file, data] = [Buffer.from(name), Buffer.from(text)];
    const facts = bytes(
      [2, 20],
      [2, 0],
      [2, 0],
      [4, 0],
      [4, crc32(data)],
      [4, data.length],
      [4, data.length],
      [2, file.length],
      [2, 0],
    );
    const content = Buffer.concat([bytes([4, 0x04034b50]), facts, file, data]);
    const unix = bytes([4, 0x02014b50], [2, 0x031e]);
    const place = bytes([2, 0], [2, 0], [2, 0], [2, 0], [2, mode], [4, offset]);
    contents.push(content);
    directory.push(unix, facts, place, file);
    offset += content.length;
  }
  const index = Buffer.concat(directory);
  const { length: count } = entries;
  const end = bytes([4, 0x06054b50], [2, 0], [2, 0], [2, count], [2, count], [4, index.length]);
  return Buffer.concat([...contents, index, end, bytes([4, offset], [2, 0])]);
}
