import { expect, test } from 'vitest';
import { stateOf } from '../testing/written-text.js';
import { blockInsertion } from './block-insertion.js';

test.each([
  ['|', '~~~\n^\n~~~'],
  ['a\n|\nb', 'a\n~~~\n^\n~~~\n\nb'],
  ['a| b', 'a\n\n~~~\n^\n~~~\n\n b'],
  ['- a|\n- b', '- a\n\n  ~~~\n  ^\n  ~~~\n\n- b'],
  ['- a\n  |\n  - b\n- c', '- a\n  ~~~\n  ^\n  ~~~\n  - b\n- c'],
  ['- a\n  |\n  b', '- a\n  ~~~\n  ^\n  ~~~\n  b'],
  ['> 1. a|', '> 1. a\n>\n>    ~~~\n>    ^\n>    ~~~'],
])('a block inserted in %j: %j', (text, result) => {
  const state = stateOf(text);
  const { from, to } = state.selection.main;
  const block = blockInsertion(state, { from, to }, { text: '~~~\n\n~~~', cursorOffset: 4 });
  const inserted = `${block.text.slice(0, block.cursorOffset)}^${block.text.slice(block.cursorOffset)}`;
  expect(state.sliceDoc(0, from) + inserted + state.sliceDoc(to)).toBe(result);
});
