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

/** Blanks at the ends of a path belong to names: " Archive" stands first. */
export function pathText(value: unknown): string {
  return trimmedText(value) === '' ? '' : textField(value).replaceAll('\\', '/');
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
