import { isRecord } from '../../../../public/json-value.js';

/** The records of a list; none for what is no list. */
export function recordsOf(value: unknown): readonly Readonly<Record<string, unknown>>[] {
  return Array.isArray(value) ? value.filter(isRecord) : [];
}
