import { expect, test } from 'vitest';
import { stateOf, textOf } from '../testing/written-text.js';
import { writingRules } from '../writing-rules.js';
import { markableWords } from './marks-beside-letters.js';

test.each([
  ['**注意：**|', '请', '**注意**：请|'],
  ['**Note:**| |text', '', '**Note**:|text'],
  ['**Note:**| here|', 'x', '**Note**:x|'],
  ['**Note:**|', ' ', '**Note:** |'],
  ['**Note:**|', ',', '**Note:**,|'],
  ['**Note**|', 'x', '**Note**x|'],
  ['**a `b`**|', 'x', '**a `b`**x|'],
  ['**ที่**|', 'นี่', '**ที่**นี่|'],
])('in %j, %j: %j', (text, insert, result) => {
  const state = stateOf(text, writingRules);
  const userEvent = insert === '' ? 'delete' : 'input';
  expect(textOf(state.update(state.replaceSelection(insert), { userEvent }).state)).toBe(result);
});

test.each([
  ['a | b |c', 'b'],
  ['说|很重要。|接着', '很重要'],
  ['说|“重点”|内容', '重点'],
  ['วัน|นี้|ดี', 'นี้'],
  ['a |(b)| c', '(b)'],
  ['a|...|b', '...'],
])('of %j, stars can stand around %j', (text, words) => {
  const state = stateOf(text);
  const { from, to } = markableWords(state, state.selection.main);
  expect(state.sliceDoc(from, to)).toBe(words);
});
