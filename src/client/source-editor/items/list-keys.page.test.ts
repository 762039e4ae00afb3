import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type EditorPage, openEditor } from '../testing/editor-page.js';
import { textOf } from '../testing/written-text.js';

/** Presses keys in a text where "|" is the cursor, or both ends of what is selected. */
async function press(text: string, keys: string): Promise<EditorPage> {
  const page = await openEditor('');
  const [anchor = 0, head = anchor + 1] = [...text.matchAll(/\|/g)].map(({ index }) => index);
  page.editor.setValue(text.replaceAll('|', ''));
  page.view.dispatch({ selection: { anchor, head: head - 1 } });
  page.editor.focus();
  await userEvent.keyboard(keys);
  return page;
}

test.each([
  // A line that is cut or deleted goes alone.
  ['1. |a\n   - b\n2. c', '{Control>}x{/Control}', '|- b\n1. c'],
  ['1. |a\n   - b\n2. c', '{Control>}{Shift>}k{/Shift}{/Control}', '- |b\n1. c'],
  ['1. |a\n   - b\n2. c', '{Control>}z{/Control}', '1. |a\n   - b\n2. c'],

  // Selected lines are written anew, and the next ones keep their markers.
  ['- |a\n|- b', 'x', '- x|\n- b'],
  ['|- a\n|- b', 'x', '- x|\n- b'],
  ['- |a\n|- b', '{Delete}', '|- b'],
  ['- a| b\n|- c', '{Backspace}', '- a|c'],
  ['a\n|b\n|c', '{Delete}', 'a\n|c'],

  ['- a\n- b|', '{Control>}]{/Control}', '- a\n  - b|'],
  ['a|', '{Control>}]{/Control}', 'a|'],
  ['- |a\n- b', '{Control>}{Enter}{/Control}', '- a\n- |\n- b'],
  ['- a\n- b|', '{Alt>}{ArrowUp}{/Alt}', '- b|\n- a'],
])('in %j %s leads to %j', async (text, keys, result) => {
  const { editor, view } = await press(text, keys);
  expect(textOf(view.state)).toBe(result);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.getValue()).toBe(text.replaceAll('|', ''));
});

test.each([
  ['1. a\n   - |b\n2. c', '{ArrowDown}', '1. a\n2. b|\n3. c'],
  ['1. a\n2. |b\n3. c', '{ArrowUp}', '1. b|\n2. a\n3. c'],
  ['- a\n  - |b', '', '- a\n  - |b'],
  ['- a\n  - |b\n- ', '{Control>}{End}{/Control}', '- a\n- b|'],
  ['- a\n  - |b\n  - c|\n- ', '{Control>}{End}{/Control}', '- a\n- b\n- c|'],
  ['- |a\n- b|\n\n> c', '{Control>}{End}{/Control}', '> c\n>\n> - a\n> - b|'],
  ['- |a\n- b|\n\nc', '{Control>}{End}{/Control}', 'c\n\n- a\n- b|'],
  ['## |a\n\nb|\n\nc\n\n', '{Control>}{End}{/Control}', 'c\n\n## a\n\nb|'],
])('what is selected in %j, cut and pasted after %s, leads to %j', async (text, keys, result) => {
  const cut = `{Control>}x{/Control}${keys}{Control>}v{/Control}`;
  expect(textOf((await press(text, cut)).view.state)).toBe(result);
});

test.each([
  ['- a|', '{Enter}{Tab}b{Enter}{Tab}c', '- a\n  - b\n    - c|'],
  ['1. a|', '{Enter}{Tab}- b{Enter}c', '1. a\n   - b\n   - c|'],
  ['- a\n  > b|\n- c', '{Enter}d', '- a\n  > b\n  > d|\n- c'],
  ['> 1. a|', '{Enter}b{Enter}{Tab}c{Enter}{Enter}d', '> 1. a\n> 2. b\n>    1. c\n> 3. d|'],
])('writing on in %j with %s leads to %j', async (text, keys, result) => {
  expect(textOf((await press(text, keys)).view.state)).toBe(result);
});
