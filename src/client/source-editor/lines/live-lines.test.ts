import { expect, test } from 'vitest';
import {
  liveClassForLine,
  liveFrontmatterFieldAtPosition,
  liveFrontmatterFieldForLine,
  liveMarkdownLinkAtPosition,
  liveMarkdownLinksForLine,
  liveVisualRangesForLine,
} from './live-lines.js';

const PLAIN = {
  lineNumber: 2,
  inFrontmatter: false,
  inCodeBlock: false,
  inMdxComponent: false,
};

test.each([
  ['## Title', 'cm-live-heading cm-live-heading-2'],
  ['#### Title', 'cm-live-heading cm-live-heading-3'],
  ['####### Title', ''],
  ['#Title', ''],
  ['  > quoted', 'cm-live-blockquote'],
  ['---', 'cm-live-horizontal-rule'],
  ['- - -', 'cm-live-list'],
  ['  12. item', 'cm-live-list'],
  ['12) item', ''],
  ['```js', 'cm-live-code cm-live-code-fence'],
  ['```js``` in a text', ''],
  ['<Chart title="a > b">', 'cm-live-mdx-component cm-live-mdx-component-start'],
  ['<Chart', ''],
])('the line %s looks like "%s"', (text, className) => {
  expect(liveClassForLine({ ...PLAIN, text })).toBe(className);
});

test('what stands around a line outweighs its own text', () => {
  const text = '# Title';
  expect(liveClassForLine({ ...PLAIN, text: '---', lineNumber: 1 })).toBe('cm-live-frontmatter');
  expect(liveClassForLine({ ...PLAIN, text, inFrontmatter: true })).toBe('cm-live-frontmatter');
  expect(liveClassForLine({ ...PLAIN, text, inCodeBlock: true })).toBe('cm-live-code');
  expect(liveClassForLine({ ...PLAIN, text, inMdxComponent: true })).toBe('cm-live-mdx-component');
});

/** A line as it is read: hidden text left out, styled text as `{style text}`. */
function shown(text: string, isActiveLine = false): string {
  let [line, at] = ['', 0];
  for (const range of liveVisualRangesForLine(text, { isActiveLine })) {
    const { from, to, className } = range;
    line += text.slice(at, from);
    const style = className.replaceAll('cm-live-', '');
    line += range.type === 'replace' ? range.widget : `{${style} ${text.slice(from, to)}}`;
    at = to;
  }
  return line + text.slice(at);
}

test.each([
  ['## Title', 'Title'],
  ['>> a > b', 'a > b'],
  ['  - [ ] open', '  •[ ] open'],
  ['3. # Title', '3.Title'],
  ['**bold** and __bold__ and `code`', '{strong bold} and {strong bold} and {inline-code code}'],
  ['`__init__` and ``a`b``', '{inline-code __init__} and {inline-code a`b}'],
  [String.raw`\[no](link) \*\*plain\*\*`, String.raw`\[no](link) \*\*plain\*\*`],
  ['[text](docs/__a__.md "Title") end', '{link-text text} end'],
  ['[**bold**](a.md)', '{strong bold}'],
  ['see ![alt](a.png)', 'see !{link-text alt}'],
  ['*a* _b_ ~~c~~ 2 * 3', '*a* _b_ ~~c~~ 2 * 3'],
])('the line %s reads %s', (text, expected) => {
  expect(shown(text)).toBe(expected);
});

test('a line of data is read in time that grows with its length', () => {
  const line = `${'['.repeat(200_000)}] ${'[a](b) **c** '.repeat(10_000)}`;
  const ranges = liveVisualRangesForLine(line, { isActiveLine: false });
  expect(ranges.filter(({ className }) => className === 'cm-live-link-text')).toHaveLength(10_000);
});

test('the line that is edited shows its markers', () => {
  expect(shown('- [a](b) **c**', true)).toBe(
    '{marker -} {marker [}{link-text a}{marker ](}{marker link-destination b}{marker )} {marker **}{strong c}{marker **}',
  );
});

test.each([
  ['[a](b)', 'b'],
  ['[a](https://x.org/Foo_(bar))', 'https://x.org/Foo_(bar)'],
  ['[a](b.md "Title (1)")', 'b.md'],
  ["[a](b.md#x 'T')", 'b.md#x'],
])('the link %s leads to %s', (text, href) => {
  expect(liveMarkdownLinksForLine(text)).toMatchObject([{ from: 0, to: text.length, href }]);
});

test('the offset behind a link still belongs to it, the one behind a field does not', () => {
  const link = 'x [a](b) [c](d)';
  expect([1, 2, 8, 9, 15].map((at) => liveMarkdownLinkAtPosition(link, at)?.text)).toEqual([
    undefined,
    'a',
    'a',
    'c',
    'c',
  ]);
  expect(liveFrontmatterFieldAtPosition('a: b', 3)?.key).toBe('a');
  expect(liveFrontmatterFieldAtPosition('a: b', 4)).toBe(null);
});

test('a frontmatter field needs a value', () => {
  expect(liveFrontmatterFieldForLine('read-by:  team a ')).toEqual({
    from: 0,
    to: 17,
    keyFrom: 0,
    keyTo: 7,
    valueFrom: 10,
    valueTo: 17,
    key: 'read-by',
    value: 'team a',
  });
  expect(liveFrontmatterFieldForLine('tags:  ')).toBe(null);
  expect(liveFrontmatterFieldForLine('  nested: a')).toBe(null);
});
