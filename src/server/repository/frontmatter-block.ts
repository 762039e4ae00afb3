import { readFrontmatterValue } from '../../../public/frontmatter-edit.js';
import type { FrontmatterMetadata, FrontmatterValue } from '../../types/frontmatter.js';

interface FrontmatterEntry {
  readonly key: string;
  /** Undefined when nothing follows the key on its line. */
  readonly value: FrontmatterValue | undefined;
}

const BLOCK = /^---([^]*?)\r?\n---(?:\r?\n|$)/;
const ENTRY = /^([\w-]+):(.*)$/s;

export function isFrontmatterKey(text: string): boolean {
  return /^[\w-]+$/.test(text);
}

/** The lines of a document's frontmatter that have a key; those of nested values have none. */
export function frontmatterEntries(source: string): FrontmatterEntry[] {
  const block = BLOCK.exec(source)?.[1] ?? '';
  return block
    .trim()
    .split(/\r?\n/)
    .flatMap((line) => {
      const [, key, rawValue = ''] = ENTRY.exec(line) ?? [];
      return key === undefined ? [] : [{ key, value: readValue(rawValue) }];
    });
}

function readValue(written: string): FrontmatterValue | undefined {
  const { text, quote } = readFrontmatterValue(written);
  if (quote !== '') return text || undefined;
  if (text === 'true' || text === 'false') return text === 'true';
  if (/^\[.*\]$/s.test(text)) {
    return text
      .slice(1, -1)
      .split(',')
      .map((item) => unquote(item.trim()))
      .filter((item) => item !== '');
  }
  return text || undefined;
}

function unquote(text: string): string {
  return /^(["'])(.*)\1$/s.exec(text)?.[2] ?? text;
}

export function frontmatterMetadata(
  all: readonly FrontmatterEntry[],
  wantedKeys: ReadonlySet<string>,
): FrontmatterMetadata {
  const entries = all.flatMap(({ key, value }) =>
    value !== undefined && wantedKeys.has(key) ? [[key, value] as const] : [],
  );
  return Object.fromEntries(entries);
}
