import type { SourceLineRange } from '../src/types/source-lines.js';

const FIELD = /^([\w-]+):/;

/** What follows a field's first line: text set further in, or the items of a list. */
const CONTINUATION = /^(?:\s|-(?:\s|$))/;

function splitLines(source: string): string[] {
  return source.split(/\r?\n/);
}

/** The index of the line that closes the frontmatter; -1 when the document has none. */
function closingIndex(lines: readonly string[]): number {
  if (lines[0]?.trim() !== '---') return -1;
  return lines.findIndex((line, index) => index > 0 && line.trim() === '---');
}

/** Lists, records and quoted text, which stay as they are typed. */
const COMPLETE = /^(?:\[.*\]|\{.*\}|"(?:[^"\\]|\\.)*"|'(?:[^']|'')*')$/s;

/** Plain text that YAML refuses, cuts off or reads as something else. */
const UNSAFE = /^[-?:](?:\s|$)|^[[\]{},#&*!|>'"%@`]|:(?:\s|$)|\s#/;

/** Quoted only where it must be, with the marks that need the fewest escapes. */
function frontmatterText(text: string): string {
  if (COMPLETE.test(text) || !UNSAFE.test(text)) return text;
  return /["\\]/.test(text) ? `'${text.replaceAll("'", "''")}'` : `"${text}"`;
}

/** Empty when the key cannot be one. */
export function frontmatterLineForValue(key: string, value: string): string {
  const name = key.trim();
  return /^[\w-]+$/.test(name) ? `${name}: ${frontmatterText(value.trim())}` : '';
}

export function frontmatterKeysFromSource(source: string): string[] {
  const lines = splitLines(source);
  return lines
    .slice(1, Math.max(1, closingIndex(lines)))
    .flatMap((line) => FIELD.exec(line)?.[1] ?? []);
}

export function addFrontmatterFieldToSource(source: string, key: string, value: string): string {
  const field = frontmatterLineForValue(key, value);
  if (field === '') return source;
  const lines = splitLines(source);
  const end = closingIndex(lines);
  return end < 0 ? `---\n${field}\n---\n\n${source}` : lines.toSpliced(end, 0, field).join('\n');
}

/** All lines of the field that starts on a line. Left behind, they would join the field before it. */
export function frontmatterFieldLines(source: string, lineNumber: number): SourceLineRange {
  const lines = splitLines(source);
  const isField = FIELD.test(lines[lineNumber - 1] ?? '');
  const after = isField ? lines.slice(lineNumber, Math.max(lineNumber, closingIndex(lines))) : [];
  const next = after.findIndex(
    (line) => line.trim() !== '' && !line.startsWith('#') && !CONTINUATION.test(line),
  );
  const own = next < 0 ? after : after.slice(0, next);
  // A comment behind the last item belongs to the next field.
  const length = own.findLastIndex((line) => line.trim() !== '' && CONTINUATION.test(line)) + 1;
  return { start: lineNumber, end: lineNumber + length };
}

export function deleteFrontmatterLineFromSource(source: string, lineNumber: number): string {
  const lines = splitLines(source);
  if (!Number.isInteger(lineNumber) || lineNumber < 1 || lineNumber > lines.length) return source;
  const { start, end } = frontmatterFieldLines(source, lineNumber);
  return lines.toSpliced(start - 1, end - start + 1).join('\n');
}
