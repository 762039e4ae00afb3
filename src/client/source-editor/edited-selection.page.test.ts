import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from './testing/editor-page.js';

test('a line shows its marks after the press on it, so that no text moves under the pointer', async () => {
  const { view } = await openEditor('text\n\n**strong** `words` here');
  const line = view.contentDOM.lastElementChild;
  expect(line?.textContent).toBe('strong words here');
  if (!line) return;
  await userEvent.dblClick(line, { position: { x: 70, y: 12 } });
  const { from, to } = view.state.selection.main;
  expect(view.state.sliceDoc(from, to)).toBe('words');
  await vi.waitFor(() => expect(line.textContent).toBe('**strong** `words` here'));
});
