import { expect, test } from 'vitest';
import { liveMarkdown } from '../lines/live-decorations.js';
import { copied, cut, dragged, pasted } from '../testing/clipboard.js';
import { stateOf, textOf } from '../testing/written-text.js';
import { writingRules } from '../writing-rules.js';
import { pastesFit } from './pasted-lines.js';

test.each([
  // Items take the place of an empty one, with its marker and at its level, or come beside another one.
  ['- |', '- bread', '- bread|'],
  ['- a\n  - |\n- b', '1. c\n   - d\n2. e', '- a\n  - c\n    - d\n  - e|\n- b'],
  ['- [ ] |', '- a\n- [x] b', '- [ ] a\n- [x] b|'],
  ['> 1. a\n> 2. |\n> 3. b', '  - c\n  - d', '> 1. a\n> 2. c\n> 3. d|\n> 4. b'],
  ['1. a|\n   - b\n2. c', '- d', '1. a\n   - b\n2. d|\n3. c'],
  ['1. |a', '1. b\n1. c', '1. b\n2. c|\n3. a'],
  ['1. |a\n1. b', '- c', '1. c|\n1. a\n1. b'],
  ['- |a|\n- b', '- c\n- d', '- c\n- d|\n- b'],
  ['1. |a\n2. b|\n3. c', '1. d\n2. e', '1. d\n2. e|\n3. c'],
  ['- a\n  b\n3. |c', '- d', '- a\n  b\n3. d|\n4. c'],
  ['- a\n\n  |b\n- c', '- d', '- a\n\n  b\n- d|\n- c'],
  ['- a|b\n- c', 'd\n- e', '- ad\n- e|b\n- c'],
  ['- a|\n- b', '\n- c\n- d', '- a\n- c\n- d|\n- b'],
  ['- a\n\n|\n\n  b', '- c\n- d', '- a\n\n  - c\n  - d|\n\n  b'],
  ['|', '    - a\n      - b', '- a\n  - b|'],
  ['|', '    • a\n        ◦ b', '- a\n    - b|'],
  ['a|', '- b', 'a- b|'],

  ['- a\n  > |', '- b', '- a\n  > - b|'],
  ['a|\nb', '- c\n- d', 'a\n\n- c\n- d|\n\nb'],

  // Whole lines stand beside words, and others go on with them.
  ['- a|\n- b', 'c\n', '- a\n\n  c|\n\n- b'],
  ['|a', 'b\n', 'b|\n\na'],
  ['## |a', '# b\n\n- c', '# b\n\n- c|\n\n## a'],
  ['- a|', '<Chart />', '- a\n\n  <Chart />|'],
  ['- a|', '\nb\n\nc\n', '- a\n\n  b\n\n  c|'],
  ['a |b', 'c\n', 'a c\n|b'],
  ['- |\n- a', 'b\nc\n', '- b\n  c|\n- a'],
  ['- |a', '# b\n', '# b\n|- a'],

  // Lines begin as those around them.
  ['1. a\n   - b\n|   - c', '# d\n', '1. a\n   - b\n   # d\n|   - c'],
  ['## |a|', '# b', '## b|'],
  ['> a|', 'b\n\nc', '> ab\n>\n> c|'],
  ['> |', '> a\n> b', '> a\n> b|'],
  ['- a\n\n  |', 'b\n\nc', '- a\n\n  b\n\n  c|'],
  ['- ```\n  |\n  ```', 'a\nb', '- ```\n  a\n  b|\n  ```'],
  ['```\n  |\n```', '  a\n  b', '```\n  a\n  b|\n```'],
  ['```\n|\n```', '```js\na\n```\n', '```\na|\n```'],
  ['> ```js\n> |\n> ```', 'a\n```\nb\n```', '> ````js\n> a\n> ```\n> b\n> ```|\n> ````'],
  ['---\na: |\n---', 'b\n  c\n', '---\na: b c|\n---'],
  ['---\na: b|\n---', ' c', '---\na: b c|\n---'],
  ['---\n|a: b\n---', 'c: d\ne: f\n', '---\nc: d\ne: f\n|a: b\n---'],
])('in %j %j is pasted as %j', (text, insert, result) => {
  const state = stateOf(text, pastesFit);
  const paste = state.update(state.replaceSelection(insert), { userEvent: 'input.paste' });
  expect(textOf(paste.state)).toBe(result);
});

test.each([
  ['- a\n- |b|\n- c', '- c', '- a\n- c\n- b|'],
  ['- a\n- |b\n- c|\n- d', '- ', '- b\n- c|\n- a\n- d'],
  ['- a b\n- |c|', '- a', '- a |c| b\n'],
  ['a\n\n|b|\n\nc', 'c', 'a\n\nc\n\nb|'],
  ['a |b| c\n\nd', 'd', 'a c\n\nd |b|'],
  ['[a](b).\n\n## |c\n\n- d|\n\ne', '[a', '[a](b)\n\n## c\n\n- d|\n\n.\n\ne'],
  ['- a\n- |bc|\n- d', 'b', '- a\n- |bc|\n- d'],
  ['- |a\n- b|\n\n```mermaid\nc\n```', 'c', '- |a\n- b|\n\n```mermaid\nc\n```'],
])('what is selected in %j, dragged behind %j, leads to %j', (text, above, result) => {
  const state = stateOf(text, [writingRules, liveMarkdown]);
  expect(textOf(dragged(state, state.doc.toString().indexOf(above) + above.length))).toBe(result);
});

test.each([
  ['- a\n- [ ] |b c|\n- d', 3, '- a b c|\n- d'],
  ['- a\n- |b c|\n- d', 2, '- b c| a\n- d'],
  ['a\n\n\n\nb\n\n\n|\n\n\nc', 3, 'a\n\n\n|\n\nb\n\n\n\nc'],
])('what is cut in %j and pasted at %i leads to %j', (text, place, result) => {
  const state = stateOf(text, [writingRules, liveMarkdown]);
  const left = cut(state).update({ selection: { anchor: place } }).state;
  expect(textOf(pasted(left, copied(state)))).toBe(result);
});
