import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor, showText } from '../testing/editor-page.js';

const others = { preserveSelection: true };

test.each([
  ['goes on behind a blank that others took', 'Hello ^\n', ['Hello\n'], 'world', 'Hello world\n'],
  [
    'goes on in an empty line that others took',
    'One.\n\n^\n\nTwo.\n',
    ['One.\n\nTwo.\n'],
    'New',
    'One.\n\nNew\n\nTwo.\n',
  ],
  ['follows their line', '- a^\n- b\n', ['- b\n- a\n'], '!', '- b\n- a!\n'],
  ['has a line where theirs has gone', '- a\n- b^\n- c\n', ['- a\n- c\n'], 'x', '- a\n- x\n- c\n'],
  ['begins a paragraph below new lines', 'a\n^\nb\n', ['a\nc\n\nb\n'], 'd', 'a\nc\n\nd\n\nb\n'],
  ['begins one far from them', 'a\n^\nb\n', ['c\na\n\nb\n'], 'd', 'c\na\n\nd\n\nb\n'],
  [
    'is back in it when it comes back',
    'a\n\nb wo^rds\n',
    ['a\n', 'a\n\nb words\n'],
    'x',
    'a\n\nb woxrds\n',
  ],
])('who writes %s', async (_case, before, newer, typed, after) => {
  const page = await openEditor('');
  showText(page, before);
  for (const text of newer) page.editor.setValue(text, others);
  expect(page.changes).toEqual([]);
  await userEvent.keyboard(typed);
  expect(page.changes.at(-1)).toBe(after);
});

test('who only reads has no line where the first one has gone', async () => {
  const { editor } = await openEditor('Last updated: May\n\nTwo.\n');
  editor.focus();
  editor.setValue('As of June\n\nTwo.\n', others);
  expect(editor.getValue()).toBe('As of June\n\nTwo.\n');
});

test('the blank of who goes elsewhere goes too, and nobody saves it', async () => {
  const page = await openEditor('');
  showText(page, 'One\n\nHello ^');
  page.editor.setValue('One\n\nHello', others);
  expect(page.editor.getValue()).toBe('One\n\nHello ');
  page.editor.setValue('One\n\nHello', others);
  expect(page.editor.getValue()).toBe('One\n\nHello ');
  await userEvent.keyboard('{ArrowUp}');
  expect(page.editor.getValue()).toBe('One\n\nHello');
  expect(page.changes).toEqual([]);
});

test('who takes back what they wrote in a line that was kept for them leaves none behind', async () => {
  const page = await openEditor('');
  showText(page, '- a\n- b^\n- c\n');
  page.editor.setValue('- a\n- c\n', others);
  await userEvent.keyboard('x{Control>}z{/Control}');
  expect(page.editor.getValue()).toBe('- a\n- c\n');
  await userEvent.keyboard('{Control>}y{/Control}y');
  expect(page.editor.getValue()).toBe('- a\n- xy\n- c\n');
});

test('a text that somebody chose leaves the cursor between the lines that it changes', async () => {
  const page = await openEditor('');
  showText(page, 'one\ntw^o\nthree');
  page.editor.replaceDocument('1\ntwo\n3');
  await userEvent.keyboard('x');
  expect(page.editor.getValue()).toBe('1\ntwxo\n3');
});
