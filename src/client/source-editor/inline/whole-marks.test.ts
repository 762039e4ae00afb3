import { expect, test } from 'vitest';
import { stateOf, textOf } from '../testing/written-text.js';
import { writingRules } from '../writing-rules.js';
import { marksStayWhole } from './whole-marks.js';

test.each([
  // Parted words are marked on both sides, and blanks stand outside.
  ['a **bo|ld** b', '\n', 'a **bo**\n|**ld** b'],
  ['**a |b**', '\n- ', '**a** \n- |**b**'],
  ['***a|b***', '\n', '***a***\n|***b***'],
  ['[the| docs](u)', '\n', '[the](u)\n| [docs](u)'],
  ['**|bold**', '\n', '\n|**bold**'],
  ['`code|`', '\n', '`code`\n|'],
  ['[a|b] c', '\n', '[a\n|b] c'],
  ['**a|b**', 'c\n\nd', '**a**c\n\nd|**b**'],
  ['**some\n|words**', '\n', '**some**\n\n|**words**'],
  ['> **some\n|> words**', '> \n', '> **some**\n> \n|> **words**'],
  ['- `some|\n  words`', '\n- ', '- `some`\n- |\n  `words`'],

  // Joined words have no marks between them.
  ['**bo**|\n|**ld**', '', '**bo|ld**'],
  ['**a** |\n|**b**', '', '**a |b**'],
  ['***a***|\n- |***b***', '', '***a|b***'],
  ['[a](u)|\n|[b](v)', '', '[a](u)|[b](v)'],

  // What is selected across marks takes its own words, and no others.
  ['a **bo|ld** b| c', '', 'a **bo|** c'],
  ['a **bo|ld** b| c', 'x', 'a **box|** c'],
  ['a| **bo|ld** c', 'x', 'ax|**ld** c'],
  ['**bo|ld**\n\nx **li|ne**', '', '**bo|ne**'],
  ['a **|bold|** b', '', 'a | b'],
  ['a [**|bold|**](u) b', '', 'a | b'],
  ['a **|bold|** b', 'x', 'a **x|** b'],
  ['**|very| bold**', '', '| **bold**'],
  ['**very |bold|**', '', '**very** |'],
  ['|[the docs|](u)', 'x', 'x|'],

  // Where marks show they can be changed themselves.
  ['**bold|**|', '', '**bold|'],
  ['**bold*|*|', '', '**bold*|'],
  ['**bold*|*', '\n', '**bold*\n|*'],
  ['[a|](u|)', '', '[a|)'],
])('%j with %j: %j', (text, insert, result) => {
  const state = stateOf(text, marksStayWhole);
  const userEvent = insert === '' ? 'delete' : 'input';
  expect(textOf(state.update(state.replaceSelection(insert), { userEvent }).state)).toBe(result);
});

test.each([
  ['**b|**', '|'],
  ['[b|](u)', '[|](u)'],
  ['**very b|**', '**very |**'],
])('Backspace in %j: %j', (text, result) => {
  const state = stateOf(text, marksStayWhole);
  const { head } = state.selection.main;
  const changes = { from: head - 1, to: head };
  expect(textOf(state.update({ changes, userEvent: 'delete.backward' }).state)).toBe(result);
});

test('text over several lines parts marked words once', () => {
  const state = stateOf('**a|b\nc|d**', writingRules);
  const transaction = state.update(state.replaceSelection('x\ny'), { userEvent: 'input' });
  expect(textOf(transaction.state)).toBe('**a**x\ny|**d**');
});
