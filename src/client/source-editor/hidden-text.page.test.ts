import { beforeAll, describe, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type EditorPage, openEditor, pressKeys } from './testing/editor-page.js';

const TABLE = '| a |\n| --- |\n| 1 |';
const DIAGRAM = '```mermaid\nflowchart TD\n```';

let page: EditorPage;

beforeAll(async () => {
  page = await openEditor('');
});

/** "#" stands for the block. */
async function press(text: string, block: string, keys: string): Promise<string> {
  return (await pressKeys(page, text.replace('#', block), keys)).replace(block, '#');
}

describe.each([TABLE, DIAGRAM])('beside the preview of %j', (block) => {
  const isTable = block === TABLE;

  test.each([
    ['{Backspace}', 'a\n#\n^b', 'a\n#\n^b'],
    ['{Delete}', 'a^\n#\nb', 'a^\n#\nb'],
    ['{Control>}{Backspace}{/Control}', 'a\n#\n^b', 'a\n#\n^b'],
    // What stands right below a table is published as a row of it.
    ['{Alt>}{ArrowUp}{/Alt}', 'a\n#\n^b', isTable ? '#\n^b\n\na' : 'a\n\n^b\n\n#'],
    ['{Alt>}{ArrowDown}{/Alt}', 'a^\n#\nb', isTable ? '#\nb\n\na^' : '#\n\na^\n\nb'],
    ['{ArrowRight}', 'a^\n#\nb', isTable ? 'a\n#\n^b' : 'a\n^#\nb'],
    ['{ArrowLeft}', 'a\n#\n^b', isTable ? 'a^\n#\nb' : 'a\n#^\nb'],
    ['{Enter}', 'a^\n#\nb', 'a\n^\n#\nb'],
    ['x', 'a\n\n#\n^\nb', 'a\n\n#\n\nx^\n\nb'],
    ['{Shift>}{ArrowDown}{/Shift}x', '^a\n#\nb', 'x^b'],
  ])('%s in %j', async (keys, text, expected) => {
    expect(await press(text, block, keys)).toBe(expected);
  });
});

test('arrows lead over tables and through the lines of other blocks', async () => {
  const down = '{ArrowDown}';
  expect(await press('^\n#\n', TABLE, down)).toBe('\n#\n^');
  expect(await press('\n#\n^', TABLE, '{ArrowUp}')).toBe('^\n#\n');
  expect(await press('^\n#\n', DIAGRAM, down)).toBe('\n^#\n');
  expect(await press('^\n#\n', DIAGRAM, down + down)).toBe('\n```mermaid\n^flowchart TD\n```\n');
  expect(await press('\n#\n^', DIAGRAM, '{ArrowUp}')).toBe('\n```mermaid\nflowchart TD\n^```\n');
});

test('a table at the edge of a document gets a line to write in', async () => {
  expect(await press('^#', TABLE, 'ab')).toBe('ab^\n#');
  expect(await press('#^', TABLE, 'ab')).toBe('#\n\nab^');
  expect(await press('#^', TABLE, 'a{Control>}z{/Control}')).toBe('#^');
  expect(await press('#^', TABLE, '{Control>}/{/Control}')).toBe('#\n\n^<!--  -->');
  expect(await press('#^', TABLE, '{Backspace}{Control>}{Backspace}{/Control}')).toBe('#^');
});

test('an empty line keeps a text from becoming a row of the table above', async () => {
  expect(await press('#\n^\nb', TABLE, '{Backspace}')).toBe('#\n^\nb');
  expect(await press('#\n\n^\nb', TABLE, '{Backspace}')).toBe('#\n^\nb');
  expect(await press('#\n\n^b', TABLE, '{Backspace}')).toBe('#\n\n^b');
  expect(await press('#\n\n^b', TABLE, '{Alt>}{ArrowUp}{/Alt}')).toBe('^b\n\n#');
  expect(await press('#\n^\na\n^b', TABLE, '{Delete}')).toBe('#\n^\nb');
  expect(await press('#\n^\n^b', TABLE, '{Control>}x{/Control}')).toBe('#\n^\nb');
});

test('a table stays text while it is written, row by row', async () => {
  const rows = '| a | b |{Enter}| --- | --- |{Enter}| 1 | 2 |{Enter}';
  expect(await press('^', TABLE, `${rows}| 3 | 4 |`)).toBe(
    '| a | b |\n| --- | --- |\n| 1 | 2 |\n| 3 | 4 |^',
  );
  const previews = () => page.view.dom.querySelectorAll('.cm-live-block-preview-table').length;
  expect(previews()).toBe(0);
  await userEvent.keyboard('{Enter}{Enter}');
  expect(previews()).toBe(1);
  expect(await press('^', TABLE, `${rows}End`)).toBe('| a | b |\n| --- | --- |\n| 1 | 2 |\n\nEnd^');
});

test('the cursor leaves a table when Live mode begins', () => {
  const { editor, view, setMode } = page;
  setMode('source');
  editor.setValue(`a\n${TABLE}\nb`);
  view.dispatch({ selection: { anchor: 6 } });
  setMode('live');
  expect(view.state.selection.main.head).toBe(editor.getValue().indexOf('b'));
});
