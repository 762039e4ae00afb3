import { expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { openEditor } from '../testing/editor-page.js';

const list = () => document.querySelector('.cm-tooltip-autocomplete li[aria-selected]');

/** The list takes no key in its first moment, so that typing never picks something. */
async function pick(): Promise<void> {
  await expect.poll(list).not.toBe(null);
  await new Promise((resolve) => setTimeout(resolve, 100));
  await userEvent.keyboard('{Enter}');
}

test('a typed command becomes what it stands for', async () => {
  const { editor } = await openEditor('', { mode: 'source' });
  editor.focus();
  await userEvent.keyboard('/quo');
  await pick();
  await expect.poll(() => editor.getValue()).toBe('> ');
  await userEvent.keyboard('said');
  expect(editor.getValue()).toBe('> said');
});

test.each(['/', '、'])('an input method opens the list with its "%s", too', async (letter) => {
  const { editor } = await openEditor('');
  editor.focus();
  // No key tells of the letter.
  document.execCommand('insertText', false, letter);
  await expect.poll(list).not.toBe(null);
  await userEvent.keyboard('{Escape}');
  // Letters that it takes back leave the sign before the cursor.
  for (const text of ['ni', '']) {
    const end = text.length;
    await cdp().send('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(list()).toBe(null);
});

test.each([
  [
    'a veto',
    {
      onBeforeSlashCommand: () => Promise.resolve(false),
      onSlashCommand: (): string => '[a](a.md)',
    },
  ],
  ['an empty answer', { onSlashCommand: () => '' }],
  ['a failure', { onSlashCommand: () => Promise.reject(new Error('offline')) }],
])('%s leaves the typed command', async (_name, options) => {
  const { editor, view } = await openEditor('', options);
  editor.focus();
  await userEvent.keyboard('/link');
  await pick();
  await expect.poll(list).toBe(null);
  expect(editor.getValue()).toBe('/link');
  expect(view.hasFocus).toBe(true);
});

test('the page may answer late, with a place for the cursor', async () => {
  const { editor, view } = await openEditor('', {
    async onSlashCommand({ custom }) {
      view.dispatch({ changes: { from: 0, insert: 'above\n' } });
      await Promise.resolve();
      return { text: `[${custom}]()`, cursorOffset: 1 };
    },
  });
  editor.focus();
  await userEvent.keyboard('/doclink');
  await pick();
  await expect.poll(() => editor.getValue()).toBe('above\n[doclink]()');
  expect(view.state.selection.main.head).toBe(7);
});

test('while the list is open its keys are its own, also for who types fast', async () => {
  const { editor, view } = await openEditor('- a  \n  \n- b');
  editor.focus();
  view.dispatch({ selection: { anchor: 8 } });
  await userEvent.keyboard('/');
  await expect.poll(list).not.toBe(null);
  await new Promise((resolve) => setTimeout(resolve, 100));
  await userEvent.keyboard('code{Enter}');
  await expect.poll(() => editor.getValue()).toBe('- a  \n  ```text\n  \n  ```\n- b');
});
