import { expect, test } from 'vitest';
import { liveMarkdown } from '../lines/live-decorations.js';
import { copied } from '../testing/clipboard.js';
import { stateOf } from '../testing/written-text.js';
import { writingRules } from '../writing-rules.js';

test.each([
  // Code that goes along with words has both its fences, a stretch within it none.
  ['a |b\n\n```sh\nc\nd|\n```', 'b\n\n```sh\nc\nd\n```'],
  ['- |a\n\n  ~~~\n  b|c\n  ~~~', '- a\n\n  ~~~\n  b\n  ~~~'],
  ['> ```sh\n> a\n> b|c\n> ```\n>\n> d|', '```sh\nc\n```\n\nd'],
  ['```\na|b\n```\nc\n~~~\n|d\n~~~', '```\nb\n```\nc\n~~~\n~~~\n'],
  ['```\na\n`|``\n\nb|', '\nb'],
  ['```\n|a\nb|\n```', 'a\nb'],
])('what is selected in %j is copied as %j', (text, result) => {
  expect(copied(stateOf(text, [writingRules, liveMarkdown])).text).toBe(result);
});
