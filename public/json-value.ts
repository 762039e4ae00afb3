export type JsonObject = Readonly<Record<string, unknown>>;

/** Whether a parsed JSON value is an object: not null, not a list. */
export function isRecord(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The text of a text, number or boolean; lists and objects have none. */
export function scalarText(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : undefined;
}

/** A member that has to be a text; anything else counts as empty. */
export function textField(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function trimmedText(value: unknown): string {
  return textField(value).trim();
}

/**
 * Blanks at the ends of a path belong to names: " Archive" stands first. So does "\" on all systems but
 * Windows, where the server writes "/" for it.
 */
export function pathText(value: unknown): string {
  return trimmedText(value) === '' ? '' : textField(value);
}

/** Whether a value is an object with just these members. */
export function exactObjectKeys(value: unknown, keys: readonly string[]): boolean {
  if (!isRecord(value)) return false;
  const own = Object.keys(value);
  return own.length === keys.length && keys.every((key) => Object.hasOwn(value, key));
}

/** Whether a path leads to a drive of Windows. "Q: notes.md" is a name like any other. */
export function startsWithDrive(path: string): boolean {
  return /^[a-z]:(?:\/|$)/i.test(path);
}

/** A number that JavaScript would write otherwise than it was written. */
export class WrittenNumber {
  readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  /** JSON has no way to write it as it stands; `jsonAsWritten` knows it by the first character. */
  toJSON(): string {
    return `\0${this.text}`;
  }
}

/** Whether all numbers of a text read as they are written; what a string holds may count for one. */
function hasPlainNumbers(text: string): boolean {
  for (const [number] of text.matchAll(/-?\d[\d.eE+-]*/g)) {
    if (String(Number(number)) !== number) return false;
  }
  return true;
}

/** Reads a JSON text; numbers that would come out otherwise than they stand there keep their text. */
export function parseJsonAsWritten(text: string): unknown {
  const value: unknown = JSON.parse(text);
  // To look at each value takes longer, and fails where thousands lie inside each other.
  if (hasPlainNumbers(text)) return value;
  // Not every browser tells how a number was written: so each one becomes its place in a list first.
  const numbers: string[] = [];
  const numbered = text.replace(/"(?:[^"\\]|\\.)*"|-?\d[\d.eE+-]*/g, (token) =>
    token.startsWith('"') ? token : String(numbers.push(token) - 1),
  );
  return JSON.parse(numbered, (_key, member: unknown) => {
    if (typeof member !== 'number') return member;
    const written = numbers[member] ?? '';
    const number = Number(written);
    return String(number) === written ? number : new WrittenNumber(written);
  });
}

export function jsonAsWritten(value: unknown): string {
  return JSON.stringify(value).replace(/"\\u0000(-?\d[^"]*)"/g, '$1');
}
