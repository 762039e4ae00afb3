import { expect, test } from 'vitest';
import { pastesFit } from './pasted-lines.js';
import { stateOf, textOf } from '../testing/written-text.js';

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
  ['|', '    - a\n      - b', '- a\n  - b|'],
  ['a|', '- b', 'a- b|'],

  ['- a\n  > |', '- b', '- a\n  > - b|'],
  ['a|\nb', '- c\n- d', 'a\n\n- c\n- d|\n\nb'],

  // Lines begin as those around them.
  ['1. a\n   - b\n|   - c', '# d\n', '1. a\n   - b\n   # d\n|   - c'],
  ['## |a|', '# b', '## b|'],
  ['> a|', 'b\n\nc', '> ab\n>\n> c|'],
  ['> |', '> a\n> b', '> a\n> b|'],
  ['- a\n\n  |', 'b\n\nc', '- a\n\n  b\n\n  c|'],
  ['- ```\n  |\n  ```', 'a\nb', '- ```\n  a\n  b|\n  ```'],
  ['```\n  |\n```', '  a\n  b', '```\n  a\n  b|\n```'],
  ['```\n|\n```', '```js\na\n```\n', '```\na|\n```'],
  ['---\na: |\n---', 'b\n  c\n', '---\na: b c|\n---'],
  ['---\n|a: b\n---', 'c: d\ne: f\n', '---\nc: d\ne: f\n|a: b\n---'],
])('in %j %j is pasted as %j', (text, pasted, result) => {
  const state = stateOf(text, pastesFit);
  const paste = state.update(state.replaceSelection(pasted), { userEvent: 'input.paste' });
  expect(textOf(paste.state)).toBe(result);
});
