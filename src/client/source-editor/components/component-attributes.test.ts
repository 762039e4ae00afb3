import { expect, test } from 'vitest';
import { type AttributeUpdates, updateMdxLiteComponentAttributes } from './component-attributes.js';

const ROWS = '\n| a |\n</Chart>';
const MANY_LINES = '<Chart\n    type="bar"\n>';

test.each<[string, AttributeUpdates, string]>([
  ['<Chart type="bar">', { labels: 'none' }, '<Chart type="bar" labels="none">'],
  ['<Chart type="bar" labels="none">', { labels: null }, '<Chart type="bar">'],
  ['<Chart  />', { type: 'bar' }, '<Chart type="bar"  />'],
  ['<Chart type=bar/>', { type: 'line' }, '<Chart type="line"/>'],
  ["<Chart type = 'bar'>", { type: 'line' }, '<Chart type="line">'],
  [MANY_LINES, { labels: 'none' }, '<Chart\n    type="bar"\n    labels="none"\n>'],
  [MANY_LINES, { type: null }, '<Chart\n>'],
  ['<Chart\n>', { type: 'bar' }, '<Chart\n  type="bar"\n>'],
  [
    '<Chart title="the type=x" type=bar>',
    { type: 'line' },
    '<Chart title="the type=x" type="line">',
  ],
  [`<Chart title='a\n type=x'>`, { type: null }, `<Chart title='a\n type=x'>`],
  [String.raw`<Chart type="a\" b" x="1">`, { type: 'line' }, '<Chart type="line" x="1">'],
  ['<Chart type={"bar"} x="1">', { type: 'line' }, '<Chart type="line" x="1">'],
  ['<Chart subtype="a">', { type: 'b' }, '<Chart subtype="a" type="b">'],
  ['<Chart b="1" a="2">', { b: null, a: null, c: '$&' }, '<Chart c="$&">'],
  ['<Chart>', { type: 'a"b', 'no name': 'x' }, '<Chart>'],
])('%j with %j becomes %j', (tag, updates, expected) => {
  expect(updateMdxLiteComponentAttributes(tag + ROWS, updates)).toBe(expected + ROWS);
});

test('a text without an opening tag stays as it is', () => {
  expect(updateMdxLiteComponentAttributes('text\r\n<Chart>', { type: 'bar' })).toBe(
    'text\r\n<Chart>',
  );
});
