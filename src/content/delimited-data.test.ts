/*
 * Pins down how parseDelimitedRecords splits a text into records and cells. A table of CSV cases
 * pairs each input with the exact records expected, and separate tests cover tabs, refused input
 * and the lenient mode.
 */
import { expect, test } from 'vitest';
import { parseDelimitedRecords } from './delimited-data.js';

// The type arguments fix each case as a name, an input and its records; the name fills the %s of
// the test title.
test.each<[string, string, string[][]]>([
  [
    'line ends of every kind',
    'a,b\r\nc,d\re,f\ng,h',
    [
      ['a', 'b'],
      ['c', 'd'],
      ['e', 'f'],
      ['g', 'h'],
    ],
  ],
  ['delimiters and line breaks in quotes', '"x, y\r\nz",1\n', [['x, y\r\nz', '1']]],
  ['doubled quotes', '"say ""hi""",""""\n', [['say "hi"', '"']]],
  ['a quote in the middle of a cell', 'a"b,c"d', [['ab,cd']]],
  ['blanks as written', ' a, b', [[' a', ' b']]],
  ['an empty last cell', 'a,b,\n', [['a', 'b', '']]],
  ['a byte order mark at the start only', '\uFEFFa,\uFEFFb', [['a', '\uFEFFb']]],
  ['no empty records, but one of a blank', 'a\n\n,,\n \n""\n', [['a'], [' ']]],
  ['a tab in CSV as a character', 'a\tb', [['a\tb']]],
  ['no records in an empty text', '', []],
])('CSV: %s', (_name, text, records) => {
  expect(parseDelimitedRecords(text)).toEqual(records);
});

test('TSV splits at tabs and leaves commas', () => {
  expect(parseDelimitedRecords('a,b\tc', '\t')).toEqual([['a,b', 'c']]);
});

test('an open quote and a foreign delimiter are refused', () => {
  // The quote opens a quoted stretch even within a cell, so the line break and the c belong to it
  // and the text ends before it closes.
  expect(() => parseDelimitedRecords('a"b\nc')).toThrow(
    'Delimited data contains an unterminated quoted field.',
  );
  expect(() => parseDelimitedRecords('a;b', ';')).toThrow(
    'Delimited data supports only CSV and TSV.',
  );
});

test('a lenient reader takes an unclosed field to the end of the text', () => {
  // Without `lenient` an unclosed quote throws, as tested above; here the line break becomes part
  // of the last cell.
  expect(parseDelimitedRecords('a,"b\nc', ',', { lenient: true })).toEqual([['a', 'b\nc']]);
});
