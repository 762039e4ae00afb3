import { expect, test } from 'vitest';
import { indentJson } from './indent-json.js';

test('JSON gets one value a line, as the platform writes it', () => {
  const value = { a: [1, { b: [] }, 'x, "y": {\n'], c: {}, d: null, 标题: [[true]] };
  expect(indentJson(JSON.stringify(value))).toBe(`${JSON.stringify(value, null, 2)}\n`);
  expect(indentJson(' "a" ')).toBe('"a"\n');
});

test('long numbers keep their digits, and the keys their order', () => {
  expect(indentJson('{"id":12345678901234567890,"2":1.10,"1":-0}')).toBe(
    '{\n  "id": 12345678901234567890,\n  "2": 1.10,\n  "1": -0\n}\n',
  );
});

test('what would grow beyond all measure stays as it is written', () => {
  const deep = '['.repeat(10_000) + ']'.repeat(10_000);
  expect(indentJson(deep)).toBe(deep);
});

test.each(['{"a":1,}', '\uFEFF{}', ''])('%j is no JSON', (text) => {
  expect(indentJson(text)).toBeNull();
});
