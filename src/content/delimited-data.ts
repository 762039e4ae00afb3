/**
 * Splits CSV or TSV text into records of cell texts, as written; empty records are dropped. A quoted
 * field without an end is an error, unless a reader only wants to look at what there is.
 */
export function parseDelimitedRecords(
  content: string | null | undefined,
  delimiter = ',',
  { lenient = false }: { readonly lenient?: boolean } = {},
): string[][] {
  if (delimiter !== ',' && delimiter !== '\t') {
    throw new Error('Delimited data supports only CSV and TSV.');
  }
  const text = (content ?? '').replace(/^\uFEFF/, '');
  const records: string[][] = [];
  let record: string[] = [];
  let cell = '';
  /** Where the part of the cell that `cell` does not hold yet begins. */
  let pending = 0;
  let quoting = false;

  const endCell = (end: number): void => {
    record.push(cell + text.slice(pending, end));
    cell = '';
    pending = end + 1;
  };
  const endRecord = (): void => {
    if (record.some((value) => value !== '')) records.push(record);
    record = [];
  };

  for (let at = 0; at < text.length; at += 1) {
    const character = text[at];
    if (character === '"') {
      cell += text.slice(pending, at);
      if (quoting && text[at + 1] === '"') {
        at += 1;
        pending = at;
      } else {
        quoting = !quoting;
        pending = at + 1;
      }
    } else if (quoting) {
      continue;
    } else if (character === delimiter) {
      endCell(at);
    } else if (character === '\n' || character === '\r') {
      endCell(at);
      endRecord();
      if (character === '\r' && text[at + 1] === '\n') {
        at += 1;
        pending = at + 1;
      }
    }
  }
  if (quoting && !lenient) throw new Error('Delimited data contains an unterminated quoted field.');
  endCell(text.length);
  endRecord();
  return records;
}
