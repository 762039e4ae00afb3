import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openEditor } from '../testing/editor-page.js';

test('marks what is unpublished, and shows deleted lines level with their signs', async () => {
  const { editor, view } = await openEditor('one\ntwo 2\nfour\nfive', { locale: 'zh-CN' });
  const texts = (selector: string) =>
    Array.from(view.dom.querySelectorAll(selector), ({ textContent }) => textContent);
  editor.setDocumentChangeBaseline({ source: 'one\ntwo\nthree\n\nfour', available: true });
  expect(texts('.cm-document-change-line.is-modified')).toEqual(['two 2']);
  expect(texts('.cm-document-change-line.is-unchanged')).toEqual(['four']);
  expect(texts('.cm-document-change-line.is-added')).toEqual(['five']);
  expect(texts('.cm-document-change-text')).toEqual([' 2', 'five']);
  expect(texts('.cm-document-deleted-line')).toEqual([]);

  editor.setShowDeletedChanges(true);
  await new Promise(requestAnimationFrame);
  expect(texts('.cm-document-deleted-line')).toEqual(['three', '\u200b']);
  const rows = view.dom.querySelectorAll('.cm-document-deleted-line');
  const signs = view.dom.querySelectorAll('.cm-deleted-line-number-row');
  expect(rows[1]?.ariaLabel).toBe('已删除第 4 行: ');
  expect(signs.length).toBe(2);
  for (const [index, sign] of signs.entries()) {
    const level = rows[index]?.getBoundingClientRect().top ?? 0;
    expect(Math.abs(sign.getBoundingClientRect().top - level)).toBeLessThan(2);
  }

  editor.setValue('one\ntwo\nthree\n\nfour');
  expect(texts('[class*=cm-document-]')).toEqual([]);
});

test('a press on deleted text puts the cursor there', async () => {
  const { editor, view } = await openEditor('first\n\nlast');
  editor.setDocumentChangeBaseline({ source: 'first\n\nlast one\ngone', available: true });
  editor.setShowDeletedChanges(true);
  for (const selector of ['.cm-document-deleted-inline', '.cm-document-deleted-line']) {
    editor.focus();
    view.dispatch({ selection: { anchor: 0 } });
    await userEvent.click(view.dom.querySelector(selector) ?? view.dom);
    await userEvent.keyboard('!');
  }
  expect(editor.getValue()).toBe('first\n\nlast!!');
});
