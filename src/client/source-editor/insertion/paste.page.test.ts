import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { dropAt, openEditor, paste, pressKeys, showText } from '../testing/editor-page.js';

const picture = new File(['x'], 'a.png', { type: 'image/png' });

test('gives an image a paragraph of its own', async () => {
  const page = await openEditor('before after', { onPasteImage: ({ name }) => `<${name}>` });
  page.view.dispatch({ selection: { anchor: 6 } });
  paste(page, '', picture);
  await expect.poll(() => page.editor.getValue()).toBe('before\n\n<a.png>\n\n after');
  expect(page.view.hasFocus).toBe(true);
});

test.each([
  ['^', '<a.png>\n'],
  ['> a^', '> a\n>\n> <a.png>\n> '],
  ['- a^\n- b', '- a\n\n  <a.png>\n  \n- b'],
])('an image pasted in %j leaves a line to write on: %j', async (text, result) => {
  const page = await openEditor('', { onPasteImage: ({ name }) => `<${name}>` });
  showText(page, text);
  paste(page, '', picture);
  await expect.poll(() => page.editor.getValue()).toBe(result);
});

test.each(['source', 'live'])(
  'takes a dropped image in %s mode below the words that it is dropped on',
  async (mode) => {
    const page = await openEditor('one\n\ntwo', { mode, onPasteImage: ({ name }) => `<${name}>` });
    const isLeftToBrowser = dropAt(page, 6, picture);
    await expect.poll(() => page.editor.getValue()).toBe('one\n\ntwo\n\n<a.png>\n');
    expect(isLeftToBrowser).toBe(false);
  },
);

const ADDRESS = 'https://example.org/x?y';

test.each([
  ['a\tb', '<table><td>a<td>b</table>', 'a\tb'],
  ['a.png', '', '<a.png>\n'],
  ['file:///home/ann/a.png', '', '<a.png>\n'],
  ['What the picture shows', '', '<a.png>\n'],
  [ADDRESS, `<meta charset="utf-8"><img src="${ADDRESS}">`, '<a.png>\n'],
])(
  'pastes %j with a picture beside it as text only where it was copied from a document',
  async (...row) => {
    const [text, html, result] = row;
    const page = await openEditor('', { onPasteImage: () => '<a.png>' });
    paste(page, text, picture, html);
    await expect.poll(() => page.editor.getValue()).toBe(result);
  },
);

test.each([
  ['https://example.org/a', 'word', '[word](https://example.org/a)'],
  [' docs/My notes.MDX#part ', 'word', '[word](docs/My notes.MDX#part)'],
  ['https://example.org\nmore', 'word', 'https://example.org\nmore'],
  ['notes.txt', 'word', 'notes.txt'],
  ['https://example.org', '```\nword', '```\nhttps://example.org'],
  ['https://example.org', '---\nword', '---\nhttps://example.org'],
  ['https://example.org', '`a` ``b` word', '`a` ``b` https://example.org'],
  ['https://example.org', '`a` ``b`c`` word', '`a` ``b`c`` [word](https://example.org)'],
  ['https://example.org', '[a](word', '[a](https://example.org'],
  ['notes.md', '![a](word', '![a](notes.md'],
  ['notes.md', '[a]: word', '[a]: notes.md'],
  ['https://example.org', '<word', '<https://example.org'],
  ['https://example.org', '<a href="word', '<a href="https://example.org'],
  ['https://example.org', '1 < 2 (word', '1 < 2 ([word](https://example.org)'],
])('pastes %j over the last word of %j', async (text, doc, result) => {
  const page = await openEditor(doc, {
    onPasteText: (link, { selectedText }) => `[${selectedText}](${link})`,
  });
  page.view.dispatch({ selection: { anchor: doc.length - 4, head: doc.length } });
  paste(page, text);
  await expect.poll(() => page.editor.getValue()).toBe(result);
});

test('a link to a document that is dragged from a page is one here, too', async () => {
  const page = await openEditor('see now', { onPasteText: (link) => `[a](${link})` });
  const address = `${window.location.origin}/?file=a.md`;
  dropAt(page, 4, new URL(address));
  await expect.poll(() => page.editor.getValue()).toBe(`see [a](${address})now`);
});

test.each(['{Control>}xv{/Control}', '{Control>}cv{/Control}'])(
  'an address that comes back with %s is what it was',
  async (keys) => {
    const page = await openEditor('', { onPasteText: (link) => `[a](${link})` });
    expect(await pressKeys(page, 'see ^https://example.org^ now', keys)).toBe(
      'see https://example.org^ now',
    );
  },
);

/** Pastes an image behind "one", whose answer comes when the test calls for it. */
async function pasteSlowly() {
  let answer: (tag: string) => void = () => undefined;
  let path = 'a.md';
  const page = await openEditor('one\ntwo', {
    getDocumentPath: () => path,
    onPasteImage: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  });
  page.editor.focus();
  page.view.dispatch({ selection: { anchor: 3 } });
  paste(page, '', picture);
  return {
    ...page,
    rename: (nextPath: string) => {
      path = nextPath;
      page.editor.keepDocument();
      page.editor.setValue(page.editor.getValue());
    },
    open: (nextPath: string, text: string) => {
      path = nextPath;
      page.editor.setValue(text);
    },
    answer: async () => {
      answer('<tag>');
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

test('a late answer goes where it was asked for, and leaves the cursor alone', async () => {
  const { editor, view, rename, answer } = await pasteSlowly();
  view.dispatch({ changes: { from: 0, insert: 'zero\n' } });
  rename('b.md');
  await userEvent.keyboard('{Control>}{End}{/Control}!');
  await answer();
  await userEvent.keyboard('?');
  expect(editor.getValue()).toBe('zero\none\n\n<tag>\n\ntwo!?');
});

test('a late answer waits until the text may be changed', async () => {
  const { editor, answer } = await pasteSlowly();
  editor.setEditable(false);
  await answer();
  editor.setValue('zero\none\ntwo', { preserveSelection: true });
  editor.setEditable(true);
  await expect.poll(() => editor.getValue()).toBe('zero\none\n\n<tag>\n\ntwo');
});

test.each([
  ['another document with the same text', 'b.md', 'one\ntwo'],
  ['another text under the same name', 'a.md', 'three'],
])('a late answer does not go into %s', async (_name, path, text) => {
  const { editor, open, answer } = await pasteSlowly();
  open(path, text);
  await answer();
  expect(editor.getValue()).toBe(text);
});

test('a late answer does not go into a document that is only read', async () => {
  const { editor, setMode, answer } = await pasteSlowly();
  setMode('preview');
  await answer();
  expect(editor.getValue()).toBe('one\ntwo');
});

test('a quick hand drags all that is selected', async () => {
  const { view } = await openEditor('one two three\n\nfour');
  view.focus();
  view.dispatch({ selection: { anchor: 0, head: 13 } });
  const { left: clientX = 0, top = 0 } = view.coordsAtPos(5) ?? {};
  const mouse = { bubbles: true, cancelable: true, buttons: 1, detail: 1, clientX };
  const line = view.dom.querySelector('.cm-line');
  line?.dispatchEvent(new MouseEvent('mousedown', { ...mouse, clientY: top + 5 }));
  line?.dispatchEvent(new MouseEvent('mousemove', { ...mouse, clientY: top + 50 }));
  const { from, to } = view.state.selection.main;
  line?.dispatchEvent(new MouseEvent('mouseup', { ...mouse, buttons: 0, clientY: top + 50 }));
  expect([from, to]).toEqual([0, 13]);
});
