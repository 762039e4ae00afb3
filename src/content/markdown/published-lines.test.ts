import { expect, test } from 'vitest';
import { publishedLines } from './published-lines.js';

test.each([
  ['---\na: b\n---\n\n# a', ['front_matter', 'front_matter', 'front_matter', '', 'heading']],
  ['- a\nb\n\nc', [...Array(2).fill('bullet_list list_item paragraph'), '', 'paragraph']],
  ['> a\n>\n> ---', ['blockquote paragraph', '', 'blockquote hr']],
  ['a\n---', ['heading', 'heading']],
  ['<Chart>\n>\n</Chart>', Array(3).fill('mdx_lite_component')],
])('%j', (source, blocks) => {
  expect(publishedLines(source).blocks).toEqual(blocks);
});

test('words are what readers see of a text, without its marks', () => {
  expect(publishedLines('# a b\n\n- c\n\n```js\nd\n```').words).toBe('abcd');
});
