import { expect, test } from 'vitest';
import { extractRows, rowOf } from './rows.js';

function read(body: string) {
  return extractRows(body).map((row) =>
    Array.from(row.keys(), (name) => [name, row.get(name)?.value]),
  );
}

test.each([
  [
    'region,2023\n North ,007\n , \n"a,b"',
    [
      ['region', 'North'],
      ['2023', 7],
    ],
    [
      ['region', 'a,b'],
      ['2023', ''],
    ],
  ],
  [
    'a,b,a\n1,2,3',
    [
      ['a', 3],
      ['b', 2],
    ],
  ],
  [
    'a,b\nWhy,"Faster", and above 2,000 jobs, too,,\nCost,5,a note',
    [
      ['a', 'Why'],
      ['b', 'Faster, and above 2,000 jobs, too'],
    ],
    [
      ['a', 'Cost'],
      ['b', 5],
    ],
  ],
  ['a\n+5\n1e3\n1,000\n-1.50', [['a', '+5']], [['a', '1e3']], [['a', 1]], [['a', -1.5]]],
  [
    '  ```TSV title\na\tb\n1\t2,3\tx\n```\n\n',
    [
      ['a', 1],
      ['b', '2,3'],
    ],
  ],
  [
    '```tsv\n \t \n\t2023\nNorth\t7\n```',
    [
      ['', 'North'],
      ['2023', 7],
    ],
  ],
  [
    '```\na\n1\n```\ntext\n```\n2\n```',
    [['a', 1]],
    [['a', '```']],
    [['a', 'text']],
    [['a', '```']],
    [['a', 2]],
  ],
  ['````\na\n1\n```', [['a', 1]]],
  [
    '\n\t```tsv\n\ta\tb\n\t1\t2\n\t```\n',
    [
      ['a', 1],
      ['b', 2],
    ],
  ],
  ['a\ncat | sort\n|', [['a', 'cat | sort']], [['a', '|']]],
  [
    'a | b\n--- | ---\n1 | 2',
    [
      ['a', 1],
      ['b', 2],
    ],
  ],
  ['a | b\n1 | 2'],
  ['```csv\n```', [['```csv', '```']]],
  ['```json\n{"rows": [1.0, {"a": null}, ["x"]]}\n```', [['a', null]], [['0', 'x']]],
  [
    '[{"b": "1", "a": false}]',
    [
      ['b', '1'],
      ['a', false],
    ],
  ],
  [
    'text\n| a | b |\n|---|---|\ntext\n| x \\| y | 1 | 2 |\n| |',
    [
      ['a', 'x | y'],
      ['b', 1],
    ],
    [
      ['a', ''],
      ['b', ''],
    ],
  ],
])('the rows of %j', (body, ...rows) => {
  expect(read(body)).toEqual(rows);
});

test('a sentence is read whole behind endless commas', () => {
  const sentence = `Words${','.repeat(500_000)}more`;
  expect(read(`a\n${sentence}`)).toEqual([[['a', sentence]]]);
});

test.each(['', 'a,b', 'a|b', '| a |\n| 1 |', '{"a": 1}', '```json\nnull\n```', '```json\n5\n```'])(
  '%j holds no rows',
  (body) => {
    expect(extractRows(body)).toEqual([]);
  },
);

test.each([
  ['a,b,c\n007,1.10,x', [7, 1.1, 'x'], ['007', '1.10', 'x']],
  [
    String.raw`[{"a": 9007199254740993, "b": -1.10, "c": ["1.10 \" 1.10", 1e3, {"d": 2.0, "e": 5}]}]`,
    [9007199254740992, -1.1, expect.anything()],
    ['9007199254740993', '-1.10', '1.10 " 1.10, 1e3, {"d":2.0,"e":5}'],
  ],
])('the cells of %j show as they are written', (body, values, shown) => {
  const [row] = extractRows(body);
  const cells = ['a', 'b', 'c'].map((name) => row?.get(name));
  expect(cells.map((cell) => cell?.value)).toEqual(values);
  expect(cells.map((cell) => cell?.text)).toEqual(shown);
});

test('a value of JSON shows as its text', () => {
  const values = rowOf({ a: -0, b: 1e21, c: true, d: null, e: ['x', 1], f: { g: 1 } });
  expect(Array.from(values.keys(), (name) => values.get(name)?.text)).toEqual([
    '0',
    '1e+21',
    'true',
    '',
    'x, 1',
    '{"g":1}',
  ]);
});
