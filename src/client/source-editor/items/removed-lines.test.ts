import { expect, test } from 'vitest';
import { stateOf } from '../testing/written-text.js';
import { belongingsStay } from './removed-lines.js';

test.each([
  ['- |a\n  - b\n    - c\n- d', '- b\n  - c\n- d'],
  ['- x\n- |a\n\n  b\n\n  ~~~\n    c\n  ~~~\n- d', '- x\n\nb\n\n~~~\n  c\n~~~\n- d'],
  ['- x\n- |a\n  ~~~\n  b\n  ~~~', '- x\n~~~\nb\n~~~'],
  ['- a\n\t- |b\n\t\t- c', '- a\n\t- c'],
  ['> - |a\n>   - b', '> - b'],
  ['- |a\n  more\n- b', '- more\n- b'],
  ['- x\n- |a\n  <Chart />', '- x\n- <Chart />'],
  ['|a\n\n- b', '\n- b'],

  // The items below are counted anew, and a list begins with the same number.
  ['3. |a\n4. b\n5. c', '3. b\n4. c'],
  ['1. a\n2. |b\n   1. c\n   2. d\n3. e', '1. a\n2. c\n3. d\n4. e'],
  ['1. a\n2. |b\n   - c\n3. d', '1. a\n- c\n\n2. d'],
  ['1. a\n1. |b\n1. c', '1. a\n1. c'],
  ['|1. a\n   - b\n2. c\n3. d\n|4. e', '1. e'],
  ['|1. a\n2. b\n|   - c\n3. d', '- c\n1. d'],
  ['1. a|\n2. b|\n3. c', '1. a\n2. c'],

  // Where words are joined, what belonged to the last ones does so to the first.
  ['1. a|\n2. b\n3. |c\n    - d\n4. e', '1. ac\n    - d\n2. e'],
  ['- a|\n- b\n  - |c\n    - d\n  - e', '- ac\n  - d\n- e'],
  ['a|\n- b\n    - |c\n        - d\n    - e', 'ac\n- d\n- e'],
])('without its line %j is %j', (text, result) => {
  const state = stateOf(text, belongingsStay);
  const { from, to, empty } = state.selection.main;
  const range = empty
    ? { from: state.doc.lineAt(from).from, to: state.doc.lineAt(to).to + 1 }
    : { from, to };
  const cut = state.update({ changes: range, userEvent: 'delete.cut' });
  expect(cut.newDoc.toString()).toBe(result);
});
