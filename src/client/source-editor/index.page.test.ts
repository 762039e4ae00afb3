import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from './testing/editor-page.js';

test('reports what is typed, and not what is loaded', async () => {
  const { editor, changes } = await openEditor('one', { mode: 'source' });
  editor.setValue('a\r\nb');
  expect(editor.getValue()).toBe('a\nb');
  editor.focus();
  await userEvent.keyboard('c');
  expect(changes).toEqual(['ca\nb']);
});
