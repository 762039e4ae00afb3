import MarkdownIt from 'markdown-it';
import { expect, test } from 'vitest';
import { mdxLiteBlockRule } from './block-rule.js';

function parse(source: string) {
  const markdown = new MarkdownIt();
  markdown.block.ruler.after('code', 'mdx_lite_component', mdxLiteBlockRule, {
    alt: ['paragraph', 'reference', 'blockquote'],
  });
  return markdown.parse(source, {});
}

function components(source: string) {
  return parse(source)
    .filter(({ type }) => type === 'mdx_lite_component')
    .map(({ map, content }) => ({ map, content }));
}

test('a component becomes one token with its name, attributes and raw body', () => {
  const [token] = parse('<Chart\n  type="bar">\n\n  # a,*b*\n---\n</Chart>\ntext');
  expect(token).toMatchObject({
    type: 'mdx_lite_component',
    block: true,
    map: [0, 6],
    meta: { name: 'Chart', attributes: { type: 'bar' } },
    content: '\n  # a,*b*\n---',
  });
});

test.each([
  ['text\n<Chart/>\ntext', [{ map: [1, 2], content: '' }]],
  ['[a]: /b\n<Chart/>', [{ map: [1, 2], content: '' }]],
  ['> text\n<Chart/>', [{ map: [1, 2], content: '' }]],
  ['> <Chart>\n>  a\n> </Chart>', [{ map: [0, 3], content: ' a' }]],
  ['- <Chart>\n     a\n\n  b\n  </Chart>', [{ map: [0, 5], content: '   a\n\nb' }]],
  ['- text\n<Chart\n>\n</Chart>', [{ map: [1, 4], content: '' }]],
  ['- <Chart>\n</Chart>', []],
  ['> <Chart>\n</Chart>', []],
  ['    <Chart/>', []],
  ['text\n    <Chart/>', []],
  ['[a]: /b\n    <Chart/>', []],
  ['```\n<Chart/>\n```', []],
])('the components of %j', (source, found) => {
  expect(components(source)).toEqual(found);
});

test('a tag without a closing line still ends the paragraph above it', () => {
  const paragraphs = parse('text\n<Chart>\n</Charts>').filter(({ type }) => type === 'inline');
  expect(paragraphs.map(({ content }) => content)).toEqual(['text', '<Chart>\n</Charts>']);
});

test.each(['<Chart', '<Chart\n', '<Chart>\n> <Timeline>\n'])(
  'tags that never close cost no more than their length: %j',
  (unit) => {
    const start = process.cpuUsage();
    expect(components(unit.repeat(150_000 / unit.length))).toEqual([]);
    expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
  },
);
