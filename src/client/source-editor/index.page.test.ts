import { describe, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { imageLineForAction } from './index.js';
import { openEditor } from './testing/editor-page.js';

const undo = () => userEvent.keyboard('{Control>}z{/Control}');

describe('undo', () => {
  test.each([
    ['another text', 'b.md', 'one', 'second'],
    ['the same text', 'b.md', 'one', 'first!'],
    ['its name in another worktree', 'a.md', 'two', 'second'],
  ])('never leads from a document into the one before, with %s', async (...row) => {
    const [, nextPath, nextRepo, text] = row;
    let [path, currentRepo] = ['a.md', 'one'];
    const { editor, changes } = await openEditor('first', {
      getDocumentPath: () => path,
      getRenderOptions: () => ({ currentRepo }),
    });
    editor.focus();
    await userEvent.keyboard('{End}!');
    [path, currentRepo] = [nextPath, nextRepo];
    editor.setValue(text, { preserveSelection: nextPath === 'a.md' });
    await undo();
    expect(editor.getValue()).toBe(text);
    expect(changes).toEqual(['first!']);
  });

  test('takes back what the user wrote, and nothing of a newer text of the document', async () => {
    let path = 'a.md';
    const { editor } = await openEditor('one\ntwo', { getDocumentPath: () => path });
    editor.focus();
    await userEvent.keyboard('{Control>}{End}{/Control}!');
    editor.setValue('zero\r\none\r\ntwo!', { preserveSelection: true });
    path = 'b.md';
    editor.keepDocument();
    editor.setValue('zero\none\ntwo!');
    await undo();
    expect(editor.getValue()).toBe('zero\none\ntwo');
  });

  test('goes both ways from the menu of the browser too', async () => {
    const { editor, view } = await openEditor('one');
    editor.replaceDocument('two');
    const choose = (inputType: string) =>
      view.contentDOM.dispatchEvent(new InputEvent('beforeinput', { inputType, cancelable: true }));
    // In a field beside the text it is not about the text; after a press on a button it is.
    const field = document.createElement('input');
    document.body.append(field);
    field.focus();
    expect([choose('historyUndo'), editor.getValue()]).toEqual([false, 'two']);
    field.remove();
    expect([choose('historyUndo'), editor.getValue()]).toEqual([false, 'one']);
    expect([choose('historyRedo'), editor.getValue()]).toEqual([false, 'two']);
  });
});

test('lights what a merge brought in for a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const { editor, view } = await openEditor('a\nb');
    const lit = () => view.dom.querySelectorAll('.cm-remote-merge-highlight').length;
    const merge = { preserveSelection: true, highlightChanges: true };
    editor.setValue('a\nx\nb', merge);
    expect(lit()).toBe(2);
    vi.advanceTimersByTime(2000);
    editor.setValue('a\nx\ny\nb', merge);
    vi.advanceTimersByTime(2000);
    expect(lit()).toBe(2);
    vi.advanceTimersByTime(400);
    expect(lit()).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});

test('changes lines without moving the view, and tells the page', async () => {
  const lines = Array.from({ length: 200 }, (_, index) => `line ${index + 1}`);
  const { editor, view, changes } = await openEditor(lines.join('\n'));
  editor.focus();
  editor.scrollToLine(150);
  await expect.poll(() => editor.visibleLine()).toBe(150);
  const { scrollTop } = view.scrollDOM;
  expect(editor.replaceLine(152, 'new', { preserveSelection: true })).toBe(true);
  expect(editor.deleteLine(153)).toBe(true);
  await new Promise(requestAnimationFrame);
  expect(view.scrollDOM.scrollTop).toBe(scrollTop);
  expect(view.state.selection.main.head).toBe(0);
  expect(changes.at(-1)?.split('\n').slice(150, 153)).toEqual(['line 151', 'new', 'line 154']);

  expect([editor.deleteLine(0), editor.replaceLine(200, ''), editor.deleteLine(1.5)]).toEqual([
    false,
    false,
    false,
  ]);
  expect(editor.deleteLine(199)).toBe(true);
  expect(editor.getValue()).toMatch(/\nline 199\n$/);
});

test('an image can be made larger twice, where it is looked at', async () => {
  const lines = 'line\n'.repeat(100);
  const { editor, view } = await openEditor(`${lines}\n![x](a&b.png)\n\n${lines}`);
  editor.focus();
  editor.scrollToLine(100);
  await expect.poll(() => view.scrollDOM.scrollTop).toBeGreaterThan(1000);
  const { scrollTop } = view.scrollDOM;
  for (const width of ['960', '1200']) {
    const line = imageLineForAction(view.state.doc.line(102).text, 'grow');
    editor.replaceLine(102, line, { preserveSelection: true });
    expect(editor.imageElement(102)?.getAttribute('width')).toBe(width);
  }
  expect(editor.imageElement(102)?.getAttribute('src')).toBe('a&b.png');
  await new Promise(requestAnimationFrame);
  expect(view.scrollDOM.scrollTop).toBe(scrollTop);
});

test('begins each document at its top', async () => {
  const text = 'line\n'.repeat(300);
  const { editor, view } = await openEditor(text);
  editor.scrollToLine(200);
  await expect.poll(() => view.scrollDOM.scrollTop).toBeGreaterThan(1000);
  editor.setValue(`other\n${text}`);
  await expect.poll(() => view.scrollDOM.scrollTop).toBe(0);
});

test('finds lines on the page, in both modes', async () => {
  const text = Array.from({ length: 120 }, (_, index) =>
    index % 5 === 0 ? `# Heading ${index}` : 'many words '.repeat(index % 40),
  ).join('\n');
  const { editor, setMode } = await openEditor(text);
  for (const mode of ['live', 'source']) {
    setMode(mode);
    for (const line of [1, 37, 66, 100]) {
      editor.scrollToLine(line);
      await expect.poll(() => editor.visibleLine()).toBe(line);
      expect(editor.lineRect(line)?.height).toBeGreaterThan(10);
    }
  }
  expect(editor.lineRect(1.5)).toBe(null);
});

test('a text stays as high as it is when somebody comes to code', async () => {
  const code = `${'code\n'.repeat(100)}${'long code '.repeat(30)}\n${'code\n'.repeat(100)}`;
  const text = `# What the harbour needs\n${'words\n'.repeat(100)}\`\`\`\n${code}\`\`\``;
  const { editor, view } = await openEditor(text);
  const heights: number[] = [];
  for (const line of [50, 200]) {
    editor.scrollToLine(line);
    await expect.poll(() => editor.visibleLine()).toBe(line);
    heights.push(view.defaultLineHeight);
  }
  expect(heights[1]).toBe(heights[0]);
});

test.each([
  ['live', `---\ntitle: Plan\n---\n\n# Plan`, 'Plan'],
  ['source', `---\ntitle: Plan\n---\n\n# Plan`, 'Plan'],
  ['live', '| a |\n| --- |\n| 1 |\n\nwords', 'words'],
  ['live', '---\ntitle: a\n---\n```\ncode\n```', ''],
])('in %s mode keys begin in the words of %j', async (mode, text, words) => {
  const { editor, view } = await openEditor(text, { mode });
  editor.focus();
  editor.bringCursorIntoSight();
  const { head } = view.state.selection.main;
  expect(view.state.sliceDoc(head, view.state.doc.lineAt(head).to)).toBe(words);
  expect(head).toBeGreaterThan(3);
});

test('where previews take all the room keys change nothing, also after a look at the source', async () => {
  const text = '<Chart title="x" />';
  const { editor, setMode } = await openEditor(text);
  editor.focus();
  for (const mode of ['source', 'live']) {
    setMode(mode);
    editor.bringCursorIntoSight();
  }
  await userEvent.keyboard(' x');
  expect(editor.getValue()).toBe(text);
});

test('puts a cursor that is out of sight into the first visible words', async () => {
  const lines = Array.from({ length: 200 }, (_, index) => `- line ${index}`);
  const { editor, view } = await openEditor(`---\ntitle: Plan\n---\n\n${lines.join('\n')}`);
  const cursorLine = () => {
    editor.bringCursorIntoSight();
    const { head } = view.state.selection.main;
    return view.state.sliceDoc(head, view.state.doc.lineAt(head).to);
  };
  expect(cursorLine()).toBe('line 0');
  editor.scrollToLine(105);
  expect(cursorLine()).toBe('line 100');
  editor.scrollToLine(103);
  expect(cursorLine()).toBe('line 100');
});

test('keys that have another meaning elsewhere lose no text, and only brackets close', async () => {
  const { editor } = await openEditor('', { mode: 'source' });
  editor.focus();
  await userEvent.keyboard("get 'em {Control>}i{/Control}(now{Control>}u{/Control}!");
  expect(editor.getValue()).toBe("get 'em (now!)");
  editor.selectText({ from: 9, to: 12 });
  await userEvent.keyboard('"{ArrowRight}.');
  expect(editor.getValue()).toBe('get \'em ("now."!)');
});

test.each([
  ['source', 'It rained :-({Enter}So', 'It rained :-(\nSo'],
  ['live', '- It rained :-({Enter}So', '- It rained :-(\n- So'],
  ['live', 'see (it{Enter}', 'see (it\n)'],
  ['source', '```{Enter}f({Enter}', '```\nf(\n\n)'],
])('in %s mode %s leaves no lone bracket', async (mode, keys, text) => {
  const { editor } = await openEditor('', { mode });
  editor.focus();
  await userEvent.keyboard(keys.replaceAll('[', '[['));
  expect(editor.getValue()).toBe(text);
});

test.each([
  ['source', '```{Enter}    a{Enter}```b', '```\n    a\n```b'],
  ['live', '- ~~~~{Enter}    a{Enter}~~~~b', '- ~~~~\n      a\n  ~~~~b'],
])('in %s mode code that is written as %s ends where it began', async (mode, keys, text) => {
  const { editor } = await openEditor('', { mode });
  editor.focus();
  await userEvent.keyboard(keys);
  expect(editor.getValue()).toBe(text);
});

test('what word processors put between letters is not marked, what turns them around is', async () => {
  const { view } = await openEditor('Ver\u00ADtrag \u200Fשלום\u200F\n\nexe\u202Efdp');
  const marks = view.dom.querySelectorAll('.cm-specialChar');
  expect(Array.from(marks, (mark) => mark.closest('.cm-line')?.textContent)).toEqual(['exe•fdp']);
});

test('who leaves the text and comes back at once goes on where they were', async () => {
  const { editor, view } = await openEditor('# Plan\n\nwords');
  editor.focus();
  await userEvent.keyboard('{Control>}{End}{/Control}');
  const [button, field] = [document.createElement('button'), document.createElement('input')];
  view.dom.after(button, field);
  // The press of a button leaves the selection where it is, and a field takes it.
  button.focus();
  view.dispatch({ selection: view.state.selection });
  field.focus();
  editor.focus();
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe('# Plan\n\nwordsx');
});

test('knows the focus of everything inside it', async () => {
  const told: boolean[] = [];
  const { editor, view } = await openEditor('text', {
    onFocusChange: (focused) => told.push(focused),
  });
  const field = document.createElement('input');
  view.dom.append(field);
  field.addEventListener('blur', () => field.remove());
  editor.focus();
  field.focus();
  expect(editor.hasFocus()).toBe(true);
  field.blur();
  await expect.poll(() => editor.hasFocus()).toBe(false);
  expect(told).toEqual([true, false]);
});

test('reports presses on line numbers in every mode, and on blank space in Live mode', async () => {
  const told: unknown[] = [];
  const { view, setMode } = await openEditor('one\ntwo', {
    onLineSelect: (line) => told.push(line),
    onBlankClick: () => told.push('blank'),
  });
  const press = async () => {
    for (const selector of ['.cm-lineNumbers .cm-gutterElement:last-child', '.cm-line']) {
      const target = view.dom.querySelector(selector);
      if (target) await userEvent.click(target);
    }
  };
  await press();
  setMode('preview');
  await press();
  expect(told).toEqual([2, 'blank', 2]);
});

test('keeps Tab for list items and Escape for the end of editing', async () => {
  const { editor, view } = await openEditor('1. a\n2. b');
  editor.focus();
  await userEvent.keyboard('{Control>}{End}{/Control}{Tab}');
  expect(editor.getValue()).toBe('1. a\n   1. b');
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}');
  expect(editor.getValue()).toBe('1. a\n2. b');
  await userEvent.keyboard('{Escape}');
  expect(view.hasFocus).toBe(false);
});

test('Tab moves an item in Source, too', async () => {
  const { editor, view } = await openEditor('- a\n- b');
  editor.setMode('source');
  editor.focus();
  view.dispatch({ selection: { anchor: view.state.doc.length } });
  await userEvent.keyboard('{Tab}c');
  expect(editor.getValue()).toBe('- a\n  - bc');
});

test('moves the previews of an item along, and keeps Tab in the text of a component', async () => {
  const blocks = ['| a |\n| --- |', '![](a.png)', '<Chart>\n1\n</Chart>'].map((block) =>
    block.replace(/^/gm, '  '),
  );
  const text = ['- a\n- b', ...blocks].join('\n\n');
  const { editor, view } = await openEditor(text);
  editor.focus();
  view.dispatch({ selection: { anchor: 7 } });
  await userEvent.keyboard('{Tab}');
  expect(editor.getValue()).toBe(text.replace(/^(?=- b| )/gm, '  '));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(editor.getValue()).toBe(text);
  editor.setValue('<Chart>\n1\n</Chart>\n');
  view.dispatch({ selection: { anchor: 9 } });
  await userEvent.keyboard('{Tab}2');
  expect(editor.getValue()).toBe('<Chart>\n12\n</Chart>\n');
});

test.each(['source', 'live'])('in %s mode a press before a line leads to it', async (mode) => {
  const { editor, view } = await openEditor('first\n\n- second', { mode });
  editor.focus();
  const { left } = view.contentDOM.getBoundingClientRect();
  const { top } = view.coordsAtPos(9) ?? { top: 0 };
  const pane = view.scrollDOM.getBoundingClientRect();
  const position = { x: left - 4 - pane.left, y: top + 4 - pane.top };
  await userEvent.click(view.scrollDOM, { position });
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe(mode === 'live' ? 'first\n\n- xsecond' : 'first\n\nx- second');
});

test('text after a list is none of its items', async () => {
  const { editor, view } = await openEditor('- a');
  editor.focus();
  view.dispatch({ selection: { anchor: 3 } });
  await userEvent.keyboard('{Enter}b{Enter}{Enter}text');
  expect(editor.getValue()).toBe('- a\n- b\n\ntext');
});

test('the lines right below a component are Markdown', async () => {
  const { editor, view } = await openEditor('<Chart />\n- a');
  editor.focus();
  view.dispatch({ selection: { anchor: view.state.doc.length } });
  await userEvent.keyboard('{Enter}b');
  expect(editor.getValue()).toBe('<Chart />\n- a\n- b');
});

test('can be locked while others write', async () => {
  const { editor } = await openEditor('text');
  editor.focus();
  editor.setEditable(false);
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe('text');
  editor.setEditable(true);
  editor.focus();
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe('xtext');
});

test('a letter typed over several lines changes no other ones', async () => {
  const below = '\n\n| a |\n| --- |\n| 1 |\n\n![](a.png)\nend';
  const { editor, view } = await openEditor(`one\ntwo${below}`);
  editor.focus();
  view.dispatch({ selection: { anchor: 1, head: 5 } });
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe(`oxwo${below}`);
});
