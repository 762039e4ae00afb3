import { expect, test } from 'vitest';
import { stateOf } from './testing/written-text.js';
import { whatStandsAt } from './text-structure.js';

test.each([
  ['text|', [], 'text', []],
  ['> - [x] a|', ['> ', '- [x] '], 'a', ['Blockquote', 'ListItem']],
  ['- ## a|', ['- ', '## '], 'a', ['ListItem']],
  ['- a\ntext|', [], 'text', ['ListItem']],
  ['- a\n\n  text|', [], 'text', ['ListItem']],
  ['- a\n\ntext|', [], 'text', []],
  ['Items:\n- |', ['- '], '', ['ListItem']],
  ['- a\n2. b|', ['2. '], 'b', ['ListItem']],
  ['- a\n  2. b|', [], '2. b', ['ListItem']],
  ['> a\n2. b|', ['2. '], 'b', ['ListItem']],
  ['a\n---|', [], '---', []],
  ['---\n- a|', [], '- a', []],
  ['<Chart\n  x="1"\n>|', [], '>', []],
  ['- ~~~\n  > a|', [], '> a', ['ListItem']],
])('in %j stand the markers %j before %j, within %j', (text, markers, words, containers) => {
  const state = stateOf(text);
  const place = whatStandsAt(state, state.selection.main.head);
  expect(place.markers.map(({ from, to }) => state.sliceDoc(from, to))).toEqual(markers);
  expect(state.sliceDoc(place.wordsFrom, place.line.to)).toBe(words);
  expect(place.containers.map(({ name }) => name)).toEqual(containers);
});
