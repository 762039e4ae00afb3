import { EditorSelection } from '@codemirror/state';
import { expect, test } from 'vitest';
import { stateOf, textOf } from '../testing/written-text.js';
import { hiddenMarksAreNoPlaces } from './hidden-marks.js';

test.each([
  // A line begins before its first word, and ends behind its last one.
  ['see [the docs|](u)', 'see [the docs](u)|'],
  ['see [the docs](u|)', 'see [the docs](u)|'],
  ['see [the docs](u|) now', 'see [the docs](u)| now'],
  ['[**a|**](u)', '[**a**](u)|'],
  ['**|a** b', '|**a** b'],
  ['**a|**  \nb', '**a**|  \nb'],
  ['**a|** b', '**a|** b'],
  ['*a|*', '*a|*'],
  ['|- a', '- |a'],
  ['> ##| a', '> ## |a'],
  ['- |[ ] a', '- [ ] |a'],
  ['- [|x] a', '- [|x] a'],
  ['```\n|- a\n```', '```\n|- a\n```'],

  // What is selected has both marks, or none.
  ['|see **it|**', '|see **it**|'],
  ['**|a** b| c', '|**a** b| c'],
  ['a| **b|** c', 'a| **b**| c'],
  ['a **|b|** c', 'a **|b|** c'],
  ['a **|b|**', 'a **|b|**'],
  ['**|b|**', '|**b**|'],
  ['a **b|** c|', 'a **b**| c|'],

  // Whole lines are selected with their markers, and others by their words.
  ['|- a|', '- |a|'],
  ['|- a\n- |b', '|- a\n|- b'],
  ['a|b\n|## c', 'a|b\n## |c'],
])('in a line without its marks, %j means %j', (text, result) => {
  // The cursor is in the first line.
  const { selection } = stateOf(`\n${text}`);
  const state = stateOf(`|\n${text.replaceAll('|', '')}`, hiddenMarksAreNoPlaces);
  const { state: after } = state.update({ selection, userEvent: 'select.pointer' });
  expect(textOf(after)).toBe(`\n${result}`);
});

test.each([
  ['- **a|**\n\nb', 0, 0],
  ['- **a|**\n\nb', 6, 6],
  ['- a\n- |b', 0, 7],
])('where the cursor is all can be reached, and all can be selected: %j', (text, anchor, head) => {
  const state = stateOf(text, hiddenMarksAreNoPlaces);
  const selection = EditorSelection.single(anchor, head);
  expect(state.update({ selection, userEvent: 'select' }).state.selection.eq(selection)).toBe(true);
});
