import { expect, test } from 'vitest';
import {
  mdxLiteComponentBlockAtLines,
  mdxLiteComponentOpeningAtLines,
  parseMdxLiteAttributes,
} from './syntax.js';

test.each([
  ['<Chart>', { name: 'Chart', rawAttributes: '', selfClosing: false }],
  ['  <Chart-x>', { name: 'Chart', rawAttributes: '-x' }],
  ['<Chart type="bar" / >  ', { rawAttributes: 'type="bar"', selfClosing: true }],
  ['<Chart title="a > b\\" >" x=\'>\'>', { rawAttributes: `title="a > b\\" >" x='>'` }],
  ['<Chart\n  title="x\ny"\n>', { rawAttributes: 'title="x\ny"', endIndex: 3 }],
  [`<Chart ${'\n'.repeat(98)}\n>`, { endIndex: 99 }],
  [`<Chart ${'a'.repeat(32_768 - 8)}>`, { name: 'Chart' }],
])('%j opens a component', (source, opening) => {
  expect(mdxLiteComponentOpeningAtLines(source.split('\n'))).toMatchObject(opening);
});

test.each([
  '<Charts>',
  '<Chart_x>',
  '<chart>',
  '<\nChart>',
  '<Chart',
  '<Chart title="x>',
  '<Chart>a,b',
  '<Chart /></Chart>',
  `<Chart ${'\n'.repeat(99)}\n>`,
  `<Chart ${'a'.repeat(32_769 - 8)}>`,
])('%j opens nothing', (source) => {
  expect(mdxLiteComponentOpeningAtLines(source.split('\n'))).toBeNull();
});

test.each([
  [`a="1 > 2" b='"' c=3 d-e_1=x`, { a: '1 > 2', b: '"', c: '3', 'd-e_1': 'x' }],
  ['title = x search 1abc=x', { abc: 'x' }],
  ['a="x\\"y" b="&amp;"', { a: 'x\\', b: '&amp;' }],
  ['a=1 b=2 a=3 x=a/b', { a: '3', b: '2', x: 'a' }],
  [
    'a="" __proto__=1',
    Object.fromEntries([
      ['a', ''],
      ['__proto__', '1'],
    ]),
  ],
])('the attributes of %j', (source, attributes) => {
  expect(parseMdxLiteAttributes(source)).toEqual(attributes);
});

test('a block ends at the first closing line of its name, counted in the list passed in', () => {
  const lines = [
    'text',
    '<Chart',
    ' x=a>',
    '```',
    ' </Chart> ',
    '```',
    '</Chart>',
    '<Chart/>',
    '<Chart>',
  ];
  expect(mdxLiteComponentBlockAtLines(lines, 1)).toEqual({
    component: 'Chart',
    rawAttributes: 'x=a',
    attributes: { x: 'a' },
    selfClosing: false,
    openingEndIndex: 2,
    endIndex: 4,
  });
  expect(mdxLiteComponentBlockAtLines(lines, 7)).toMatchObject({ selfClosing: true, endIndex: 7 });
  expect([0, 2, 8, 9, -1].map((index) => mdxLiteComponentBlockAtLines(lines, index))).toEqual(
    Array(5).fill(null),
  );
});
