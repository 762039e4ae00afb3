import { isRecord } from '../../../public/json-value.js';

export type Fields = Readonly<Record<string, unknown>>;

export function hasOnlyKeys(record: Fields, keys: readonly string[]): boolean {
  return Object.keys(record).every((key) => keys.includes(key));
}

export function hasExactKeys(record: Fields, keys: readonly string[]): boolean {
  return Object.keys(record).length === keys.length && hasOnlyKeys(record, keys);
}

export function isOneOf<Choice extends string>(
  choices: readonly Choice[],
  value: unknown,
): value is Choice {
  return choices.some((choice) => choice === value);
}

/** A whole number from 0 to a limit. */
export function isCount(value: unknown, most: number): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0 && Number(value) <= most;
}

export function nonNegativeInteger(value: unknown): number {
  return isCount(value, Number.MAX_SAFE_INTEGER) ? value : 0;
}

export function boundedString(value: unknown, most: number): string {
  return typeof value === 'string' ? value.slice(0, most) : '';
}

/** Build ids, names of machines and version numbers; nothing that a person could have written. */
export function validTelemetryText(value: unknown, least: number, most: number): value is string {
  return (
    typeof value === 'string' &&
    value.length >= least &&
    value.length <= most &&
    /^[\w.+-]*$/.test(value)
  );
}

export function strictTelemetryText(value: unknown, least: number, most: number): string {
  return validTelemetryText(value, least, most) ? value : '';
}

export function validUuidLike(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z\d-]{16,80}$/i.test(value);
}

/** A copy with its keys in ascending order. */
export function sortedObject<Value>(
  record: Readonly<Record<string, Value>>,
): Readonly<Record<string, Value>> {
  const entries = Object.entries(record);
  return Object.fromEntries(entries.sort(([one], [other]) => (one < other ? -1 : 1)));
}

/** The entries of a stored map that can be read; none for anything else. */
export function readMap<Value>(
  value: unknown,
  readValue: (stored: unknown, key: string) => Value | undefined,
): Readonly<Record<string, Value>> {
  const entries = isRecord(value) ? Object.entries(value) : [];
  return Object.fromEntries(
    entries.flatMap(([key, stored]) => {
      const read = readValue(stored, key);
      return read === undefined ? [] : [[key, read]];
    }),
  );
}
