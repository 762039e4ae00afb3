declare global {
  interface JSON {
    /** What `stringify` writes as it stands. */
    rawJSON(text: string): object;
  }
}

/** A number that JavaScript would round, as the file spells it. */
export class WrittenNumber {
  readonly text: string;

  constructor(text: string) {
    this.text = text;
  }

  toJSON(): object {
    return JSON.rawJSON(this.text);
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
  // To look at each value takes longer, and fails where thousands lie inside each other.
  if (hasPlainNumbers(text)) return JSON.parse(text);
  const keepText = (_key: string, value: unknown, context?: { readonly source?: string }) => {
    const source = context?.source ?? '';
    return typeof value === 'number' && source !== '' && String(value) !== source
      ? new WrittenNumber(source)
      : value;
  };
  return JSON.parse(text, keepText);
}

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
