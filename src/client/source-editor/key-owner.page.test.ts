import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor, pressKeys } from './testing/editor-page.js';

const IMAGE = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;

test.each([
  ['an image', `<img src="${IMAGE}" width="80" height="40">`, '.cm-live-block-preview img'],
  ['a link', 'see [it](a.md)', '.cm-live-link-text'],
  ['a diagram', '```mermaid\nflowchart TD\n```', '[data-mermaid-viewport]'],
  ['a component', '<Chart title="x" />', '.cm-live-block-preview-mdx'],
  ['the blank beside a table', '| a |\n| --- |\n| 1 |', '.cm-live-block-preview-table'],
])(
  'keys after a press on %s leave the text alone until the cursor is put somewhere',
  async (...row) => {
    const [, block, selector] = row;
    const text = `first\n\n${block}\n\nlast`;
    const { editor, view } = await openEditor(text);
    editor.focus();
    view.dispatch({ selection: { anchor: 5 } });
    const pressed = view.dom.querySelector<HTMLElement>(selector);
    const { width = 0, height = 0 } = pressed?.getBoundingClientRect() ?? {};
    if (pressed) await userEvent.click(pressed, { position: { x: width - 2, y: height / 2 } });
    editor.focus();
    await userEvent.keyboard('x{Backspace}{Delete}{Enter}{Control>}/{/Control}');
    expect(editor.getValue()).toBe(text);
    await userEvent.keyboard('{ArrowDown}');
    expect(view.state.selection.main.head).toBeGreaterThan(5);
    editor.clearLiveContextSelection();
    await userEvent.click(view.dom.querySelector('.cm-line') ?? view.dom);
    await userEvent.keyboard('{End}!');
    expect(editor.getValue()).toBe(text.replace('first', 'first!'));
  },
);

test.each([
  ['an image', `<img src="${IMAGE}">`, '.cm-live-block-preview img', '^'],
  ['a link', 'see [it](a.md) now', '.cm-live-link-text', 'see ^ now'],
  ['a diagram', '```mermaid\nflowchart TD\n```', '[data-mermaid-viewport]', '^'],
  ['a component', '<Chart>\n\n</Chart>', '.cm-live-block-preview-mdx', '^'],
])('%s that was pressed is copied and cut, and pasted back', async (...row) => {
  const [, block, selector, left] = row;
  const text = `first\n\n${block}\n\nlast`;
  const { editor, view } = await openEditor(text);
  const press = () => userEvent.click(view.dom.querySelector(selector) ?? view.dom);
  // The keys follow the press from wherever they were.
  const before = document.createElement('button');
  document.body.append(before);
  before.focus();
  await press();
  expect(view.hasFocus).toBe(true);
  await userEvent.copy();
  expect(editor.getValue()).toBe(text);
  await userEvent.click(view.dom.querySelector('.cm-line') ?? view.dom);
  await userEvent.keyboard('{End}{Enter}');
  await userEvent.paste();
  const source = block.replace(/^see | now$/g, '');
  expect(editor.getValue()).toContain(`first\n${source}`);

  editor.setValue(text);
  await press();
  await userEvent.cut();
  const { head } = view.state.selection.main;
  const cut = editor.getValue();
  expect(`${cut.slice(0, head)}^${cut.slice(head)}`).toBe(`first\n\n${left}\n\nlast`);
  await userEvent.paste();
  expect(editor.getValue()).toBe(text);
});

test('a picture in the line that Escape has left is pressed like any other', async () => {
  const image = `<img src="${IMAGE}" width="80" height="40">`;
  const { editor, view } = await openEditor(`${image}\n\nlast`);
  const picture = () => view.dom.querySelector('.cm-live-block-preview img');
  editor.focus();
  await expect.poll(picture).toBe(null);
  await userEvent.keyboard('{Escape}');
  await userEvent.click(picture() ?? view.dom);
  // The editor hears of its focus a moment later.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(picture()).not.toBe(null);
  // The page opens its toolbar, and closes it.
  editor.clearLiveContextSelection();
  editor.returnKeys();
  await userEvent.keyboard('Below');
  expect(editor.getValue()).toBe(`${image}\n\nBelow\n\nlast`);
});

test('undo leads to what was changed elsewhere, and below a picture', async () => {
  const image = `<img src="${IMAGE}" width="80" height="40">`;
  const { editor } = await openEditor(`first\n\nopen\n\n${image}\n\nlast`);
  editor.focus();
  editor.replaceLine(3, 'opened', { preserveSelection: true });
  await userEvent.keyboard('{Control>}z{/Control}!');
  expect(editor.getValue()).toBe(`first\n\nopen!\n\n${image}\n\nlast`);

  editor.replaceLine(5, image.replace('80', '90'), { preserveSelection: true });
  await userEvent.keyboard('{Control>}z{/Control}Below');
  expect(editor.getValue()).toBe(`first\n\nopen!\n\n${image}\n\nBelow\n\nlast`);
});

test('a button in a preview leaves the keys in the text', async () => {
  const diagram = '```mermaid\nflowchart TD\n```';
  const { editor, view } = await openEditor(`first\n\n${diagram}`);
  editor.focus();
  view.dispatch({ selection: { anchor: 5 } });
  await userEvent.click(view.dom.querySelector('[data-mermaid-action=zoom-in]') ?? view.dom);
  await userEvent.keyboard('!');
  expect(editor.getValue()).toBe(`first!\n\n${diagram}`);
});

test('the menu of a link leaves the selected words', async () => {
  const { editor, view } = await openEditor('see [it](a.md) now');
  editor.focus();
  view.dispatch({ selection: { anchor: 0, head: 18 } });
  const link = view.dom.querySelector('.cm-live-link-text') ?? view.dom;
  await userEvent.click(link, { button: 'right' });
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe('x');
});

test('a picture that was cut is a paragraph of its own behind other words', async () => {
  const image = `<img src="${IMAGE}" width="80" height="40">`;
  const { editor, view } = await openEditor(`first\n\n${image}\n\nlast`);
  await userEvent.click(view.dom.querySelector('.cm-live-block-preview img') ?? view.dom);
  await userEvent.cut();
  await userEvent.keyboard('{Control>}{End}{/Control}');
  await userEvent.paste();
  expect(editor.getValue()).toBe(`first\n\nlast\n\n${image}`);
});

test('a component that was cut out of an item is whole in another one', async () => {
  const text = '- a\n\n  <Chart>\n  x,y\n  1,2\n  </Chart>\n\n10. b';
  const { editor, view } = await openEditor(text);
  await userEvent.click(view.dom.querySelector('.cm-live-block-preview-mdx') ?? view.dom);
  await userEvent.cut();
  expect(editor.getValue()).toBe('- a\n\n  \n\n10. b');
  await userEvent.keyboard('{Control>}{End}{/Control}');
  await userEvent.paste();
  const lines = ['<Chart>', 'x,y', '1,2', '</Chart>'].map((line) => `    ${line}`);
  expect(editor.getValue()).toBe(['- a', '', '10. b', '', ...lines].join('\n'));
});

test.each([
  ['a selected line', '- ^first\n\n', '{Shift>}{End}{/Shift}'],
  ['a line break that was just made', 'fir^st\n\n', '{Enter}'],
])('keys after a press on an image do nothing to %s', async (_name, text, before) => {
  const page = await openEditor('');
  const image = `<img src="${IMAGE}" width="80" height="40">`;
  await pressKeys(page, `${text}${image}`, before);
  const written = page.editor.getValue();
  const pressed = page.view.dom.querySelector('.cm-live-block-preview img');
  if (pressed) await userEvent.click(pressed);
  page.editor.focus();
  await userEvent.keyboard('x{Enter}{Backspace}');
  expect(page.editor.getValue()).toBe(written);
});

test.each([
  ['.cm-live-link-text', '{End}', 'see [it](a.md) now!'],
  ['.cm-live-link-text', '{Home}', '!see [it](a.md) now'],
  ['.cm-live-link-text', '{Control>}{ArrowRight}{/Control}', 'see [it!](a.md) now'],
  ['.cm-live-link-text', '{Shift>}{End}{/Shift}', 'see !'],
  ['[data-mermaid-viewport]', '{End}', 'below!'],
  ['[data-mermaid-viewport]', '{PageUp}', null],
  // It closes the toolbar of the link.
  ['.cm-live-link-text', 'Escape', 'see [it](a.md)! now'],
])('after a press on %s, %s goes on from there', async (selector, key, expected) => {
  const far = 'far away\n\n'.repeat(60);
  const text = `${far}see [it](a.md) now\n\n\`\`\`mermaid\nflowchart TD\n\`\`\`\nbelow\n\n${far}`;
  const { editor, view } = await openEditor(text);
  editor.focus();
  view.dispatch({ selection: { anchor: 0 } });
  editor.scrollToLine(115);
  await expect.poll(() => view.dom.querySelector(selector)).not.toBe(null);
  await userEvent.click(view.dom.querySelector(selector) ?? view.dom);
  if (key === 'Escape') editor.returnKeys();
  await userEvent.keyboard(key === 'Escape' ? '!' : `${key}!`);
  const { number, text: line } = view.state.doc.lineAt(view.state.selection.main.head);
  expect(number).toBeGreaterThan(80);
  if (expected !== null) expect(line).toBe(expected);
});
