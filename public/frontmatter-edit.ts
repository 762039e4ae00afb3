import type { SourceLineRange } from '../src/types/source-lines.js';

const FIELD = /^([\w-]+):/;

/** What follows a field's first line: text set further in, the items of a list, or its closing bracket. */
const CONTINUATION = /^(?:\s|-(?:\s|$)|[\]}])/;

function splitLines(source: string): string[] {
  return source.split(/\r?\n/);
}

/** The index of the line that closes the frontmatter; -1 when the document has none. */
function closingIndex(lines: readonly string[]): number {
  if (lines[0]?.trim() !== '---') return -1;
  return lines.findIndex((line, index) => index > 0 && line.trimEnd() === '---');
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

interface WrittenValue {
  /** What a person reads: no quotation marks around it, and no escapes in it. */
  readonly text: string;
  readonly quote: string;
  /** With the blanks before it. */
  readonly comment: string;
}

/** An apostrophe within a word, as in [don't], is no quotation mark. */
const QUOTED = /(?<=^|[[{,:\s])(?:"(?:[^"\\]|\\.)*"|'(?:[^']|'')*')/gs;

/** With a blank on both sides: "#12", "our #1 goal" and [#one, #two] are values. */
const COMMENT = /(?<=^|\s)#(?:\s|$)/;

/** None begins in quotes. */
function withoutComment(text: string): string {
  const start = text.replace(QUOTED, (quoted) => '"'.repeat(quoted.length)).search(COMMENT);
  return start < 0 ? text : text.slice(0, start).trimEnd();
}

/** What stands behind a field's key. */
export function readFrontmatterValue(written: string): WrittenValue {
  const text = written.trim();
  const value = withoutComment(text);
  const comment = text.slice(value.length).replace(/^#/, ' #');
  const inside = value.slice(1, -1);
  if (/^'(?:[^']|'')*'$/s.test(value))
    return { text: inside.replaceAll("''", "'"), quote: "'", comment };
  // Other escapes mean what no field of one line can show: they stay as they are written.
  if (/^"(?:[^"\\]|\\["\\])*"$/s.test(value))
    return { text: inside.replaceAll(/\\(.)/g, '$1'), quote: '"', comment };
  return { text: value, quote: '', comment };
}

function textInQuotes(text: string, quote: string): string {
  if (text === '' || quote === '') return frontmatterText(text);
  return quote === '"'
    ? `"${text.replaceAll(/["\\]/g, String.raw`\$&`)}"`
    : `'${text.replaceAll("'", "''")}'`;
}

/**
 * Empty when the key cannot be one. The comment behind the value that it replaces stays, and so do its
 * quotation marks: without them "1.10" would be another number.
 */
export function frontmatterLineForValue(key: string, value: string, replaced = ''): string {
  const name = key.trim();
  const { quote, comment } = readFrontmatterValue(replaced);
  return /^[\w-]+$/.test(name) ? `${name}: ${textInQuotes(value.trim(), quote)}${comment}` : '';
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

/**
 * The lines that go when a field is deleted: with the last one the whole block, whose two fences would
 * be published as rules.
 */
export function linesDeletedWithField(source: string, lineNumber: number): SourceLineRange {
  const field = frontmatterFieldLines(source, lineNumber);
  const lines = splitLines(source);
  const end = closingIndex(lines);
  const isOther = (line: string, index: number) =>
    line.trim() !== '' && (index + 2 < field.start || index + 2 > field.end);
  if (end < 0 || lines.slice(1, end).some(isOther)) return field;
  return { start: 1, end: lines[end + 1]?.trim() === '' ? end + 2 : end + 1 };
}

export function deleteFrontmatterLineFromSource(source: string, lineNumber: number): string {
  const lines = splitLines(source);
  if (!Number.isInteger(lineNumber) || lineNumber < 1 || lineNumber > lines.length) return source;
  const { start, end } = frontmatterFieldLines(source, lineNumber);
  return lines.toSpliced(start - 1, end - start + 1).join('\n');
}
