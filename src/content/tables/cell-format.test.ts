import { describe, expect, test } from 'vitest';
import {
  colorMarkdownTableCellContent,
  formatMarkdownTableCellContent,
  parseMarkdownTableCellFormat,
  serializeMarkdownTableCellFormat,
} from './cell-format.js';

const PLAIN = {
  bold: false,
  italic: false,
  strikethrough: false,
  color: null,
  backgroundColor: null,
};

describe('reading a format', () => {
  test.each([
    ['x', { content: 'x' }],
    ['__x__', { content: 'x', bold: true }],
    ['***x***', { content: 'x', bold: true, italic: true }],
    ['_**x**_', { content: 'x', bold: true, italic: true }],
    ['** x **', { content: '* x *', italic: true }],
    ['_snake_case_', { content: 'snake_case', italic: true }],
    ['**a *b* c**', { content: 'a *b* c', bold: true }],
    ['**`src/**/*.ts`**', { content: '`src/**/*.ts`', bold: true }],
    ['<span style="color: #DC2626">x</span>', { content: 'x', color: '#dc2626' }],
    ['', { content: '' }],
  ])('%j', (text, expected) => {
    expect(parseMarkdownTableCellFormat(text)).toEqual({ ...PLAIN, ...expected });
  });

  test.each([
    '**Yes** or **No**',
    '**是**或**否**',
    '*a* and *b*',
    '**a** and *b*',
    '~~a~~ b ~~c~~',
    '_a_ _b_',
    '**',
    '***',
    String.raw`*a\*`,
    '<span style="color: #dc2626">a</span> b',
  ])('%j has none as a whole', (text) => {
    expect(parseMarkdownTableCellFormat(text)).toEqual({ ...PLAIN, content: text });
  });
});

test('a format is written the way it is read', () => {
  const text = '**_~~<span style="color: #16a34a; background-color: #2563eb33;">done</span>~~_**';
  const format = parseMarkdownTableCellFormat(text);
  expect(format).toEqual({
    content: 'done',
    bold: true,
    italic: true,
    strikethrough: true,
    color: '#16a34a',
    backgroundColor: '#2563eb33',
  });
  expect(serializeMarkdownTableCellFormat(format)).toBe(text);
  expect(serializeMarkdownTableCellFormat({ ...format, content: '' })).toBe('');
  expect(serializeMarkdownTableCellFormat({ ...format, content: 'a\nb' })).toBeNull();
  expect(serializeMarkdownTableCellFormat({ ...format, color: '#123456' })).toBeNull();
});

describe('changing a format', () => {
  test.each([
    ['__x__', { italic: true }, '**_x_**'],
    ['*x*', { italic: true }, '_x_'],
    ['**x**', { bold: false }, 'x'],
    ['x', { color: ' #DC2626 ' }, '<span style="color: #dc2626;">x</span>'],
    [
      '<span style="color: #dc2626; background-color: #2563eb33">x</span>',
      { color: '' },
      '<span style="background-color: #2563eb33;">x</span>',
    ],
    ['', { bold: true, color: '#dc2626' }, ''],
    ['a **b** _c_', { bold: false }, 'a b _c_'],
    [
      'a **b** _c_ <span style="color: #dc2626">d</span>',
      { bold: false, italic: false, strikethrough: false, color: null, backgroundColor: null },
      'a b c d',
    ],
  ])('%j with %j is %j', (text, patch, expected) => {
    expect(formatMarkdownTableCellContent(text, patch)).toBe(expected);
  });

  // Marks of the same kind inside would end the ones around the cell.
  test.each([
    ['**Yes** or **No**', { bold: true }, '**Yes or No**'],
    ['这是**重点**内容', { bold: true }, '**这是重点内容**'],
    ['*a* or ***b*** or c', { bold: true }, '***a* or *b* or c**'],
    ['_a_ or *b*', { italic: true }, '_a or *b*_'],
    ['Name *', { bold: true }, String.raw`**Name \***`],
    ['2 * 3 [x](a_b_c)', { bold: true, italic: true }, '**_2 * 3 [x](a_b_c)_**'],
    [
      'a <span style="color: #16a34a;">b</span>',
      { color: '#dc2626' },
      '<span style="color: #dc2626;">a b</span>',
    ],
  ])('%j with %j as a whole is %j', (text, patch, expected) => {
    expect(formatMarkdownTableCellContent(text, patch)).toBe(expected);
    expect(parseMarkdownTableCellFormat(expected)).toMatchObject(patch);
  });

  test('a text with a closing tag stays without colour', () => {
    expect(colorMarkdownTableCellContent('`</span>` ends it', '#dc2626')).toBe('`</span>` ends it');
  });

  test.each([
    ['nothing to change', {}],
    ['an unknown member', { underline: true }],
    ['a style that is no boolean', { bold: 'yes' }],
    ['a colour outside the palette', { color: '#123456' }],
    ['a text colour as highlight', { backgroundColor: '#dc2626' }],
  ])('refuses %s', (_reason, patch: object) => {
    expect(formatMarkdownTableCellContent('x', patch)).toBeNull();
  });
});
