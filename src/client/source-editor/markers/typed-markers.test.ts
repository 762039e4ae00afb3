import { expect, test } from 'vitest';
import { stateOf, textOf } from '../testing/written-text.js';
import { typedMarkersReplace } from './typed-markers.js';

test.each([
  ['1. a\n   1. -|', '1. a\n   - |'],
  ['1. a\n2. -|\n3. b', '1. a\n- |\n2. b'],
  ['- 1.|', '1. |'],
  ['* a\n* -|', '* a\n* |'],
  ['1. a\n2. 2.|', '1. a\n2. |'],
  ['- [ ] a\n- [ ] -|', '- [ ] a\n- [ ] |'],
  ['- [ ] a\n- [ ] [ ]|', '- [ ] a\n- [ ] |'],
  ['- [ ] a\n  - [ ] 1.|', '- [ ] a\n  1. |'],
  ['- [ ]|', '- [ ] |'],
  ['> a\n> >|', '> a\n> |'],
  ['> > a\n> >|', '> > a\n> > |'],
  ['> >|', '> > |'],
  ['- a -|', '- a - |'],
  ['- - a|', '- - a |'],
  ['-|', '- |'],
  ['## ##|', '## |'],
  ['> # ###|\na', '> ### |\na'],
  ['## C #|', '## C # |'],
  ['```\n# #|\n```', '```\n# # |\n```'],
])('a blank in %j makes %j', (text, result) => {
  const state = stateOf(text, typedMarkersReplace);
  const typed = state.update(state.replaceSelection(' '), { userEvent: 'input.type' });
  expect(textOf(typed.state)).toBe(result);
});

test.each([
  ['- [| ] a', 'x', '- [x|] a'],
  ['- [ |] a', 'x', '- [x|] a'],
  ['> 1. [x|] a', ' ', '> 1. [ |] a'],
  ['- [|] a', 'x', '- [x|] a'],
  ['- [ ]| a', 'x', '- [ ]x| a'],
  ['a [| ] b', 'x', 'a [x| ] b'],
])('in %j %j is typed as %j', (text, typed, result) => {
  const state = stateOf(text, typedMarkersReplace);
  const change = state.update(state.replaceSelection(typed), { userEvent: 'input.type' });
  expect(textOf(change.state)).toBe(result);
});
