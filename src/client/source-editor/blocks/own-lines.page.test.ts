import { beforeAll, expect, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { type EditorPage, openEditor, paste, pressKeys, showText } from '../testing/editor-page.js';

let page: EditorPage;

beforeAll(async () => {
  page = await openEditor('');
});

const UNDO = '{Control>}z{/Control}';

test.each([
  ['- a\n^', 'Text', '- a\n\nText^'],
  ['- a\n^', '**Text', '- a\n\n**Text^'],
  ['- a\n^', '2 texts', '- a\n\n2 texts^'],
  ['- a\n^', '- b', '- a\n- b^'],
  ['> a\n^', 'Text', '> a\n\nText^'],
  ['> - a\n> ^', 'Text', '> - a\n>\n> Text^'],
  ['- a\n  - b\n  ^', 'text', '- a\n  - b\n\n  text^'],
  ['- a\n  ^', 'text', '- a\n  text^'],
  ['^\nBelow', '- a', '- a^\n\nBelow'],
  ['- a^\n- b', '{Enter}c', '- a\n- c^\n- b'],
  ['a\n- ^', 'b', 'a\n- b^'],
  ['^a\n| b |\n| --- |', '> ', '> ^a\n\n| b |\n| --- |'],
  ['^a\n| b |\n| --- |', '- ', '- ^a\n\n| b |\n| --- |'],
  ['^a\nb', '> ', '> ^a\nb'],
  ['^a\nb', '```js', '```js^a\nb'],
  ['> a^', '{Enter}b', '> a\n> b^'],
  ['- ^\n- b', 'a', '- a^\n- b'],
  ['a\n^\nb', 'Text', 'a\n\nText^\n\nb'],
  ['a\n^\nb', '**Text', 'a\n\n**Text^\n\nb'],
  ['a\n^\nb', '2 texts', 'a\n\n2 texts^\n\nb'],
  ['a\n^\nb', '| c |', 'a\n\n| c |^\n\nb'],
  ['a\n^\nb', '*{Backspace}text', 'a\n\ntext^\n\nb'],
  ['a\n^\nb', '- c{Backspace}{Backspace}text', 'a\n\ntext^\n\nb'],
  ['a^\nb', '{Enter}c{Backspace}text', 'a\ntext^\nb'],
  ['a\n^\nb', '> c', 'a\n> c^\n>\nb'],
  ['a\n^\nb', '## c', 'a\n\n## c^\n\nb'],
  ['- a\n^\nb', '- c', '- a\n- c^\n\nb'],
  ['- a\n^\nb', '**c', '- a\n\n**c^\n\nb'],
  ['- a\n  ^', '**text', '- a\n  **text^'],
  ['> a\n> ^\n> b', 'Text', '> a\n>\n> Text^\n>\n> b'],
  ['a^\nb', '{Enter}text', 'a\ntext^\nb'],
  ['- a\n\n^\n  b', 'text', '- a\n\n  text^\n\n  b'],
  ['- a\n\n^\n  b', '**text', '- a\n\n  **text^\n\n  b'],
  ['a\n^', 'Text', 'a\n\nText^'],
  ['a\n^\n- b', 'Text', 'a\n\nText^\n\n- b'],
  ['a^', '{Enter}text', 'a\ntext^'],
  ['^\n---', 'Text', 'Text^\n\n---'],
  ['1. a\n\n^\n2. b', 'Text', '1. a\n\nText^\n\n2. b'],
  ['![](a.png)^', 'Text', '![](a.png)\n\nText^'],
  ['^![](a.png)\n\na', 'Text', 'Text^\n\n![](a.png)\n\na'],
  ['![](a.png)\n^', 'Text', '![](a.png)\n\nText^'],
  ['<img src="a.png">\n^', 'Text', '<img src="a.png">\n\nText^'],
  ['<img src="a.png">\n^\n\nb', '- a', '<img src="a.png">\n\n- a^\n\nb'],
  ['> <img src="a.png">\n> ^', 'Text', '> <img src="a.png">\n>\n> Text^'],
  ['a\n<img src="a.png">\n^', 'Text', 'a\n<img src="a.png">\n\nText^'],
  ['<Chart />^', 'Text', '<Chart />\n\nText^'],
  ['a\n\n---^', 'Text', 'a\n\n---\n\nText^'],
  ['```\na\n```^\nb', 'Text', '```\na\n```\n\nText^\n\nb'],
  ['```\na\n^```', 'b', '```\na\nb^\n```'],
  ['^a\n\n<Chart />\n\nb^', '{Control>}/{/Control}', '<!-- ^a\n\n<Chart />\n\nb^ -->'],
  ['```\na\n``^', '`', '```\na\n```^'],
  ['````\n  a\n  ```^', '`', '````\n  a\n````^'],
  ['```\n  a\n  ``^', '`{Control>}z{/Control}', '```\n  a\n  ``^'],
  ['- a\n\n    ```\n      b\n      ``^', '`', '- a\n\n    ```\n      b\n    ```^'],
  ['- a\n\n  ```\n  a\n  ^```', 'b', '- a\n\n  ```\n  a\n  b^\n  ```'],
  ['- ```\n^  a\n  ```', 'b', '- ```\n  b^a\n  ```'],
  ['<Chart>\n1\n^</Chart>', '2', '<Chart>\n1\n2^\n</Chart>'],
  ['```js^', 'on', '```json^'],
  ['---\na: b\n---^', 'Text', '---\na: b\n---\n\nText^'],
  ['^---\na: b\n---\nb', 'Text', '---\na: b\n---\n\nText^\n\nb'],
  ['a^\n===\nb', '{Enter}', 'a\n===\n\n^\n\nb'],
  ['| a |\n| --- |\n| b |^', '{Enter}', '| a |\n| --- |\n| b |\n\n^'],
  ['| a |\n| --- |\n| b |\n^', '| c |', '| a |\n| --- |\n| b |\n| c |^'],
  ['| a |\n| --- |\n^\nb', '| c |', '| a |\n| --- |\n| c |^\n\nb'],
  ['| a |\n| --- |\n| b |\n^', 'c', '| a |\n| --- |\n| b |\n\nc^'],
  ['a\n---^', 'Text', 'a\n---\n\nText^'],
  ['^---\na: b\n---', '{Enter}', '---\na: b\n---\n\n^'],
  ['---^\na: b\n---', `a${UNDO}b`, '---\na: b\n---\n\nb^'],
])('in %j %s becomes %j', async (text, keys, expected) => {
  expect(await pressKeys(page, text, keys)).toBe(expected);
  await userEvent.keyboard(UNDO);
  expect(page.editor.getValue()).toBe(text.replaceAll('^', ''));
});

test('an item goes on below a text, and apart from that below it', async () => {
  expect(await pressKeys(page, 'a^\nb', '{Enter}- item')).toBe('a\n- item^\n\nb');
});

test('a rule or a number is what it looks like once its line ends', async () => {
  expect(await pressKeys(page, 'a^', '{Enter}---{Enter}b')).toBe('a\n\n---\nb^');
  expect(await pressKeys(page, '- a\n^', '2026{Enter}b')).toBe('- a\n\n2026\nb^');
});

test.each([
  ['- a\n^', 'Text', '- a\n\nText'],
  ['- a\n^', '- b', '- a\n- b'],
  ['- a\n^- b', 'Text\n', '- a\n\nText\n- b'],
  ['a^b', '```\nc\n```', 'a\n\n```\nc\n```\n\nb'],
  ['- a^\n- b', '# c\n\nd', '- a\n\n  # c\n\n  d\n- b'],
  ['a^', 'b\nc', 'ab\nc'],
  ['> a^', '\n- b', '> a\n>\n> - b'],
  ['^\n---', 'Text\nmore', 'Text\nmore\n\n---'],
  ['| a |\n| --- |\n^\n\nb', '| c |', '| a |\n| --- |\n| c |\n\nb'],
  ['^---\na: b\n---\n\nb', 'Text', '---\na: b\n---\n\nText\n\nb'],
])('in %j a pasted %j becomes %j', (text, pasted, expected) => {
  showText(page, text);
  paste(page, pasted);
  expect(page.editor.getValue()).toBe(expected);
});

test.each([
  ['![](a)\nb', 0, '<img src="a">\n\nb'],
  ['- a\n\n  ![](a)\n  b', 2, '- a\n\n  <img src="a">\n\n  b'],
  ['![](a)\n\nb', 0, '<img src="a">\n\nb'],
  ['![](a)\n![](b)', 1, '![](a)\n<img src="a">'],
])('words below %j stay words when line %i becomes a tag', (text, index, expected) => {
  for (const mode of ['source', 'live']) {
    page.setMode(mode);
    page.editor.setValue(text);
    const line = text.split('\n')[index] ?? '';
    page.editor.replaceLine(index + 1, line.replace(/!.*/, '<img src="a">'));
    expect(page.editor.getValue()).toBe(expected);
  }
});

test('where lines were taken or pasted, words are a paragraph', async () => {
  const lines = 'a\n\n^b\n^\nc';
  for (const taking of ['{Delete}', '{Control>}x{/Control}']) {
    expect(await pressKeys(page, lines, `${taking}Text`)).toBe('a\n\nText^\n\nc');
  }
  showText(page, lines);
  paste(page, 'd\n');
  await userEvent.keyboard('Text');
  expect(page.editor.getValue()).toBe('a\n\nd\n\nText\n\nc');
});

test.each([
  ['So', '\n\nSo'],
  [' So', '\n\nSo'],
  ['{Enter}| 2', '\n| 2'],
])('behind a pasted table %s gives %j', async (keys, behind) => {
  const table = '| a |\n| --- |\n| 1 |';
  showText(page, 'Above\n\n^');
  paste(page, table);
  await userEvent.keyboard(keys);
  expect(page.editor.getValue()).toBe(`Above\n\n${table}${behind}`);
});

const TAKEN_KEY = { type: 'rawKeyDown', key: 'Process', windowsVirtualKeyCode: 229 } as const;

async function compose(word: string, { hasKeys }: { readonly hasKeys: boolean }): Promise<void> {
  const { send } = cdp();
  for (const letters of ['n', word]) {
    if (hasKeys) await send('Input.dispatchKeyEvent', { ...TAKEN_KEY, code: 'KeyN' });
    const end = letters.length;
    await send('Input.imeSetComposition', {
      text: letters,
      selectionStart: end,
      selectionEnd: end,
    });
  }
  await send('Input.insertText', { text: word });
}

test.each([
  ['a\n^\nb\n^\nc', '你', 'a\n\n你\n\nc'],
  ['a ^**b** c^', '你', 'a 你'],
  ['a **b^c** d^', '你', 'a **b你**'],
  ['a [^b `c`^](d)', '你', 'a [你](d)'],
  ['**a:**^', '你', '**a**:你'],
  ['a\n\n---^', '你', 'a\n\n---\n\n你'],
  ['- ```\n    a\n    ``^', '`', '- ```\n    a\n  ```'],
])('in %j an input method writes %j: %j', async (text, word, result) => {
  showText(page, text);
  await compose(word, { hasKeys: true });
  await expect.poll(() => page.editor.getValue()).toBe(result);
});

// Handwriting has no keys, and Safari tells of them behind their letters.
test.each([
  ['a\n^\nb', 'a\n\n你\n\nb'],
  ['| a |\n| --- |\n^', '| a |\n| --- |\n\n你'],
  ['^![](a.png)', '你\n\n![](a.png)'],
  ['a\n^***', 'a\n\n你\n\n***'],
])('in %j an input method writes without a key: %j', async (text, result) => {
  showText(page, text);
  await compose('你', { hasKeys: false });
  await expect.poll(() => page.editor.getValue()).toBe(result);
});

test.each(['a\n^\nb\n^\nc', '^| a |\n| --- |\n\nb^', 'a\n\n---^', '```\n  a\n  ``^'])(
  'in %j keys that write nothing change nothing',
  async (text) => {
    showText(page, text);
    const { send } = cdp();
    // An input method takes commands, too.
    await send('Input.dispatchKeyEvent', { ...TAKEN_KEY, code: 'KeyC', modifiers: 2 });
    await send('Input.dispatchKeyEvent', { ...TAKEN_KEY, code: 'Escape' });
    await send('Input.dispatchKeyEvent', { ...TAKEN_KEY, code: 'Backquote' });
    await send('Input.dispatchKeyEvent', { ...TAKEN_KEY, key: 'Dead', code: 'KeyU', modifiers: 2 });
    await userEvent.keyboard('{Control>}`{/Control}{Alt>}/{/Alt}');
    expect(page.editor.getValue()).toBe(text.replaceAll('^', ''));
  },
);
