import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from './testing/editor-page.js';

test.each([
  ['- a\n|', 'Text', '- a\n\nText'],
  ['- a\n|', '**Text', '- a\n\n**Text'],
  ['- a\n|', '2 texts', '- a\n\n2 texts'],
  ['- a\n|', '- b', '- a\n- b'],
  ['> a\n|', 'Text', '> a\n\nText'],
  ['|\nBelow', '- a', '- a\n\nBelow'],
  ['- |\n- b', 'a', '- a\n- b'],
  ['a\n|', 'text', 'a\ntext'],
  ['![](a.png)|', 'Text', '![](a.png)\n\nText'],
  ['<Chart />|', 'Text', '<Chart />\n\nText'],
  ['```\na\n```|\nb', 'Text', '```\na\n```\n\nText\nb'],
  ['```js|', 'on', '```json'],
  ['---\na: b\n---|', 'Text', '---\na: b\n---\n\nText'],
])('in %j %s becomes %j', async (marked, typed, result) => {
  const { editor, view } = await openEditor('');
  editor.setValue(marked.replace('|', ''));
  view.dispatch({ selection: { anchor: marked.indexOf('|') } });
  editor.focus();
  await userEvent.keyboard(typed);
  expect(editor.getValue()).toBe(result);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.getValue()).toBe(marked.replace('|', ''));
});

test.each([
  ['```\na\n```\n|b', '{Backspace}', '```\na\n```|\nb'],
  ['a|\n```\nb\n```', '{Delete}', 'a\n|```\nb\n```'],
  ['```\na\n```\n|', '{Backspace}', '```\na\n```|'],
  ['```\na\n|b\n```', '{Backspace}', '```\na|b\n```'],
  ['```\na|\n```', '{Delete}', '```\na\n|```'],
  ['```\n|\n```', '{Backspace}', '```|\n```'],
  ['---\na: b\n---\n|c', '{Backspace}', '---\na: b\n---|\nc'],
])('in %j %s leads to %j', async (marked, keys, result) => {
  const { editor, view } = await openEditor('');
  editor.setValue(marked.replace('|', ''));
  view.dispatch({ selection: { anchor: marked.indexOf('|') } });
  editor.focus();
  await userEvent.keyboard(keys);
  const { head } = view.state.selection.main;
  expect(`${view.state.sliceDoc(0, head)}|${view.state.sliceDoc(head)}`).toBe(result);
});

test('Home and a triple click find the words of a line', async () => {
  const { editor, view } = await openEditor('## Old\n- [ ] a\n- b');
  editor.focus();
  await userEvent.tripleClick(view.dom.querySelector('.cm-line') ?? view.dom);
  await userEvent.keyboard('New{ArrowDown}{End}{Home}now {Home}{Home}{Enter}');
  expect(editor.getValue()).toBe('## New\n\n- [ ] now a\n- b');
  await userEvent.keyboard('{End}{Shift>}{Home}{/Shift}c');
  expect(editor.getValue()).toBe('## New\n\n- [ ] c\n- b');
});
