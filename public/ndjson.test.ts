import { expect, test } from 'vitest';
import { parseNdjsonRecords } from './ndjson.js';

test('every line is read on its own and keeps its number', () => {
  const lines = ['\uFEFF{"a":1}', '', ' "text" ', '{"a":1} {"a":2}', '   ', ' {broken', '7'];
  const expected = {
    records: [
      { line: 1, valid: true, value: { a: 1 } },
      { line: 3, valid: true, value: 'text' },
      { line: 4, valid: false, raw: '{"a":1} {"a":2}' },
      { line: 6, valid: false, raw: ' {broken' },
      { line: 7, valid: true, value: 7 },
    ],
    invalidCount: 2,
  };
  for (const lineBreak of ['\n', '\r\n', '\r']) {
    expect(parseNdjsonRecords(lines.join(lineBreak))).toEqual(expected);
  }
});

test.each([[undefined], [''], ['\uFEFF'], ['\n \r\n\t']])('%j holds no records', (source) => {
  expect(parseNdjsonRecords(source)).toEqual({ records: [], invalidCount: 0 });
});
