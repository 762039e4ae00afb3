import { expect, test } from 'vitest';
import {
  controlledTableStyleSpanAt,
  controlledTextColorSpanAt,
  MARKDOWN_TABLE_HIGHLIGHT_COLORS,
  withoutStyleSpans,
} from './style-span.js';

test('reads the colours, the text and the extent of a span', () => {
  const source = `<SPAN style='background-color:#2563eb33; color: #DC2626'>y</Span>`;
  expect(controlledTableStyleSpanAt(`${source} and more</span>`)).toEqual({
    color: '#dc2626',
    backgroundColor: '#2563eb33',
    content: 'y',
    length: source.length,
    source,
  });
});

test.each([
  ['a colour outside the palette', '<span style="color: #123456">x</span>'],
  ['a highlight as text colour', '<span style="color: #16a34a33">x</span>'],
  ['a text colour as highlight', '<span style="background-color: #16a34a">x</span>'],
  ['a colour given twice', '<span style="color: #16a34a; color: #dc2626">x</span>'],
  ['another property', '<span style="color: #16a34a; font-weight: bold">x</span>'],
  ['no declaration', '<span style="">x</span>'],
  ['another attribute', '<span style="color: #16a34a" onclick="x">x</span>'],
  ['no closing tag on the line', '<span style="color: #16a34a">x\n</span>'],
  ['text before the span', ' <span style="color: #16a34a">x</span>'],
])('takes no span with %s', (_reason, source) => {
  expect(controlledTableStyleSpanAt(source)).toBeNull();
});

test('a highlight alone is no text colour', () => {
  const highlight = `<span style="background-color: ${MARKDOWN_TABLE_HIGHLIGHT_COLORS[0]?.value}">x</span>`;
  expect(controlledTableStyleSpanAt(highlight)?.backgroundColor).toBe('#16a34a33');
  expect(controlledTextColorSpanAt(highlight)).toBeNull();
});

test('takes spans out of a text, but not out of code', () => {
  const span = '<span style="color: #16a34a;">now</span>';
  expect(withoutStyleSpans(`a ${span}, ${span} and \`${span}\``)).toBe(
    `a now, now and \`${span}\``,
  );
});
