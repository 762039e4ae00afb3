import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from './testing/editor-page.js';
import { textOf } from './testing/written-text.js';

test.each([
  // A line that is cut or deleted goes alone.
  ['1. |a\n   - b\n2. c', '{Control>}x{/Control}', '|- b\n\n1. c'],
  ['1. |a\n   - b\n2. c', '{Control>}{Shift>}k{/Shift}{/Control}', '- |b\n\n1. c'],
  ['1. |a\n   - b\n2. c', '{Control>}z{/Control}', '1. |a\n   - b\n2. c'],

  // Selected lines are written anew, and the next ones keep their markers.
  ['- |a\n|- b', 'x', '- x|\n- b'],
  ['|- a\n|- b', 'x', '- x|\n- b'],
  ['- |a\n|- b', '{Delete}', '|- b'],
  ['- a| b\n|- c', '{Backspace}', '- a|c'],
  ['a\n|b\n|c', '{Delete}', 'a\n|c'],

  ['- a\n- b|', '{Control>}]{/Control}', '- a\n  - b|'],
  ['a|', '{Control>}]{/Control}', 'a|'],
  ['- a\n- b|', '{Alt>}{ArrowUp}{/Alt}', '- b|\n- a'],
])('in %j %s leads to %j', async (text, keys, result) => {
  const { editor, view } = await openEditor('');
  const [anchor = 0, head = anchor + 1] = [...text.matchAll(/\|/g)].map(({ index }) => index);
  editor.setValue(text.replaceAll('|', ''));
  view.dispatch({ selection: { anchor, head: head - 1 } });
  editor.focus();
  await userEvent.keyboard(keys);
  expect(textOf(view.state)).toBe(result);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.getValue()).toBe(text.replaceAll('|', ''));
});
