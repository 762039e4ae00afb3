import { Direction } from '@codemirror/view';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../../../public/testing/element.js';
import { openEditor } from '../testing/editor-page.js';

const IMAGE = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

test('typing and new lines above leave a preview as it is, with its new place', async () => {
  const { editor, view } = await openEditor('ab\n\n```mermaid\nflowchart TD\n```\n\nend');
  const diagram = element('.cm-live-block-preview-mermaid');
  expect(diagram.textContent).toContain('Mermaid diagram');
  editor.focus();
  await userEvent.keyboard('x{Enter}y');
  expect(element('.cm-live-block-preview-mermaid')).toBe(diagram);
  const { liveBlockStart, liveBlockEnd } = diagram.dataset;
  expect([liveBlockStart, liveBlockEnd]).toEqual(['4', '6']);
  view.dispatch({ selection: { anchor: view.state.doc.line(5).from } });
  expect(diagram.isConnected).toBe(false);
  expect(view.contentDOM.textContent).toContain('flowchart TD');
});

test('line numbers follow a preview that gets its height late, also in a short text', async () => {
  const { view } = await openEditor('text\n\n```mermaid\nflowchart TD\n```\nbelow\n');
  const card = element('.cm-live-block-preview-card');
  const distance = () => {
    const numbers = Array.from(view.dom.querySelectorAll('.cm-lineNumbers .cm-gutterElement'));
    const number = numbers.find(({ textContent }) => textContent === '6');
    const { top = NaN } = view.coordsAtPos(view.state.doc.line(6).from) ?? {};
    return Math.abs((number?.getBoundingClientRect().top ?? NaN) - top);
  };
  for (const height of ['200px', '300px']) {
    card.style.blockSize = height;
    await expect.poll(distance).toBeLessThan(10);
  }
});

test.each([
  ['```mermaid\nflowchart TD\n```', '.mermaid-diagram', '--mermaid-viewport-height'],
  ['![](a.png)', '.cm-live-block-preview-card', 'block-size'],
])('%j comes back as high as it was, before it is drawn', async (block, selector, property) => {
  const { view } = await openEditor(`text\n\n${block}\nbelow\n`);
  element(selector).style.setProperty(property, '345px');
  // As long as the size observer takes to hear of it.
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  view.dispatch({ selection: { anchor: view.state.doc.line(3).from } });
  view.dispatch({ selection: { anchor: 0 } });
  expect(element('.cm-live-block-preview').offsetHeight).toBeGreaterThanOrEqual(345);
});

test('a table is no text when it is moved with the lines around it', async () => {
  const { editor, view } = await openEditor('# a\n\nb\n\n| c |\n|---|\n| 1 |\n\nd');
  view.dispatch({ selection: { anchor: 5, head: view.state.doc.line(8).from } });
  editor.focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(editor.getValue()).toBe('b\n\n| c |\n|---|\n| 1 |\n\n# a\n\nd');
  expect(element('.cm-live-table').textContent).toContain('c');
});

test('a diagram is edited after a double press, and left alone by a single one', async () => {
  const { view } = await openEditor('text\n\n```mermaid\nflowchart TD\n```\n');
  const diagram = element('[data-mermaid-viewport]');
  await userEvent.click(diagram);
  expect([diagram.isConnected, view.state.selection.main.head]).toEqual([true, 0]);
  await userEvent.dblClick(diagram);
  expect(diagram.isConnected).toBe(false);
  expect(view.hasFocus).toBe(true);
});

test('a preview is drawn anew for another document, and not for another copy of the same', async () => {
  let currentFile = 'a/one.md';
  const { editor, setMode } = await openEditor('text\n\n![](x.png)', {
    getDocumentPath: () => currentFile,
    getRenderOptions: () => ({ currentFile, currentRepo: 'r', locale: 'en' }),
  });
  const image = element('.cm-live-block-preview img');
  expect(image.getAttribute('src')).toContain('a%2Fx.png');
  setMode('live');
  expect(image.isConnected).toBe(true);
  currentFile = 'b/two.md';
  setMode('live');
  const other = element('.cm-live-block-preview img');
  expect(other.getAttribute('src')).toContain('b%2Fx.png');
  currentFile = 'c/three.md';
  editor.setValue('text\n\n![](y.png)');
  const first = element('.cm-live-block-preview img');
  expect(first.getAttribute('src')).toContain('c%2Fy.png');
});

test('presses on links, fields and images reach the page, with their places', async () => {
  const [onLinkClick, onFrontmatterClick, onImageClick] = [vi.fn(), vi.fn(), vi.fn()];
  await openEditor(
    `---\ntitle: Plan\n---\n\nsee [one](a.md)[two](b_(c).md "T")\n\n<img src="${IMAGE}" width="80" height="40">`,
    { onLinkClick, onFrontmatterClick, onImageClick },
  );
  const [, two] = document.querySelectorAll('.cm-live-link-text');
  await userEvent.click(two ?? document.body);
  expect(onLinkClick).toHaveBeenCalledWith(
    expect.objectContaining({ line: 5, from: 15, text: 'two', href: 'b_(c).md', element: two }),
  );
  await userEvent.click(element('.cm-live-frontmatter-value'));
  expect(onFrontmatterClick).toHaveBeenCalledWith(
    expect.objectContaining({ line: 2, key: 'title', value: 'Plan' }),
  );
  await userEvent.click(element('.cm-live-block-preview img'));
  expect(onImageClick).toHaveBeenCalledWith(expect.objectContaining({ line: 7 }));
});

test('who goes on from a press on a link selects words', async () => {
  const { editor, view } = await openEditor('see [the notes](a.md) here');
  const link = element('.cm-live-link-text');
  const words = element('.cm-line');
  await userEvent.dragAndDrop(link, words, {
    sourcePosition: { x: 1, y: 8 },
    targetPosition: { x: 1, y: 8 },
  });
  editor.focus();
  await userEvent.keyboard('So ');
  expect(view.state.doc.toString()).toBe('So [the notes](a.md) here');
});

test('all rows of a list item begin below its text', async () => {
  const words = 'word '.repeat(60);
  const { view } = await openEditor(`text\n\n- ${words}\n  12. ${words}`);
  const distances = () =>
    [3, 4].map((number) => {
      const line = view.state.doc.line(number);
      const first = view.coordsAtPos(line.from + line.text.indexOf('word'), 1);
      const last = view.coordsAtPos(line.from + line.text.lastIndexOf('word'), 1);
      const row = view.posAtCoords({ x: 0, y: (last?.top ?? 0) + 5 }, false);
      return Math.abs((view.coordsAtPos(row, 1)?.left ?? NaN) - (first?.left ?? NaN));
    });
  expect(Math.max(...distances())).toBeLessThan(6);
  view.dispatch({ selection: { anchor: 10 } });
  expect(Math.max(...distances())).toBeLessThan(6);
});

test('a list that begins in Hebrew runs from the right, and so do its arrow keys', async () => {
  const { editor, view } = await openEditor('- שלום\n\n- README\n\ntext');
  const directions = [0, 8, 18].map((position) => view.textDirectionAt(position));
  expect(directions).toEqual([Direction.RTL, Direction.RTL, Direction.LTR]);
  editor.focus();
  view.dispatch({ selection: { anchor: 2 } });
  await userEvent.keyboard('{ArrowLeft}-');
  expect(view.state.doc.line(1).text).toBe('- ש-לום');
});

test('every line with an end of a selection shows its markers, and none after Escape', async () => {
  const { editor, view } = await openEditor('**a**\n**b**\n**c**');
  const lines = () =>
    Array.from(view.contentDOM.querySelectorAll('.cm-line'), ({ textContent }) => textContent);
  editor.focus();
  view.dispatch({ selection: { anchor: 0, head: view.state.doc.length } });
  expect(lines()).toEqual(['**a**', 'b', '**c**']);
  view.dispatch({ selection: { anchor: 0 } });
  await userEvent.keyboard('{Escape}');
  expect(lines()).toEqual(['a', 'b', 'c']);
});

test.each(['| a |\n| --- |\n| 1 |', '```mermaid\nflowchart TD\n```', '<Chart title="x" />'])(
  'below a long text that ends in %j there is room for more',
  async (block) => {
    const text = `${'text\n\n'.repeat(60)}${block}`;
    const { editor, view } = await openEditor(text);
    view.scrollDOM.scrollTop = view.scrollDOM.scrollHeight;
    await expect.poll(() => view.dom.querySelector('.cm-live-block-preview')).not.toBe(null);
    view.scrollDOM.scrollTop = view.scrollDOM.scrollHeight;
    const { clientHeight: height } = view.scrollDOM;
    await userEvent.click(view.scrollDOM, { position: { x: 200, y: height - 20 } });
    await userEvent.keyboard('more');
    expect(editor.getValue()).toBe(`${text}\n\nmore`);
  },
);
