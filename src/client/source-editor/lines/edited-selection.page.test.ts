import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from '../testing/editor-page.js';

test('a line shows its marks after the press on it, so that no text moves under the pointer', async () => {
  const { view } = await openEditor('text\n\n**strong** `words` here');
  const line = view.contentDOM.lastElementChild;
  expect(line?.textContent).toBe('strong words here');
  if (!line) return;
  await userEvent.dblClick(line, { position: { x: 70, y: 12 } });
  const { from, to } = view.state.selection.main;
  expect(view.state.sliceDoc(from, to)).toBe('words');
  await expect.poll(() => line.textContent).toBe('**strong** `words` here');
});

test('a key right after a press goes to the line that was pressed', async () => {
  const { editor, view } = await openEditor('a\n\n![](a.png)\n\nb');
  const preview = view.contentDOM.querySelector('.cm-live-block-preview');
  const { width = 0, height = 0 } = preview?.getBoundingClientRect() ?? {};
  if (preview) await userEvent.click(preview, { position: { x: width - 5, y: height - 5 } });
  await userEvent.keyboard('!');
  expect(editor.getValue()).toBe('a\n\n![](a.png)!\n\nb');
});

test('a pressed line stays where it is when the block above shows its preview again', async () => {
  const text = `\`\`\`mermaid\nflowchart LR\n\`\`\`\n\npressed\n${'\nbelow\n'.repeat(40)}`;
  const { editor, view } = await openEditor(text);
  editor.focus();
  view.dispatch({ selection: { anchor: 12 } });
  const line = [...view.contentDOM.children].find(({ textContent }) => textContent === 'pressed');
  if (!line) throw new Error('The line is not shown.');
  const { top } = line.getBoundingClientRect();
  await userEvent.click(line);
  await expect.poll(() => view.contentDOM.querySelector('.cm-live-block-preview')).not.toBeNull();
  expect(Math.abs(line.getBoundingClientRect().top - top)).toBeLessThan(2);
  expect(view.scrollDOM.scrollTop).toBeGreaterThan(20);
});
