import { parseJsonAsWritten } from './json-value.js';

/** One line of a JSON Lines file; `line` counts from 1 and blank lines count too. */
export type NdjsonRecord =
  | { readonly line: number; readonly valid: true; readonly value: unknown }
  | { readonly line: number; readonly valid: false; readonly raw: string };

export interface NdjsonParseResult {
  readonly records: readonly NdjsonRecord[];
  readonly invalidCount: number;
}

/** Reads every line on its own, so that one damaged line hides no other. */
export function parseNdjsonRecords(source: string | null | undefined): NdjsonParseResult {
  const lines = (source ?? '').replace(/^\uFEFF/, '').split(/\r\n|\n|\r/);
  const records = lines.flatMap((text, index) =>
    text.trim() === '' ? [] : [parseLine(text, index + 1)],
  );
  return { records, invalidCount: records.filter((record) => !record.valid).length };
}

function parseLine(text: string, line: number): NdjsonRecord {
  try {
    return { line, valid: true, value: parseJsonAsWritten(text) };
  } catch {
    return { line, valid: false, raw: text };
  }
}
