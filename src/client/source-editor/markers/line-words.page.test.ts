import { beforeAll, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type EditorPage, openEditor, pressKeys } from '../testing/editor-page.js';

let page: EditorPage;

beforeAll(async () => {
  page = await openEditor('');
});

test.each([
  ['{Home}', '- [ ] a b^', '- [ ] ^a b'],
  ['{Home}{Home}', '- [ ] a b^', '^- [ ] a b'],
  ['{Home}{Home}{Home}', '## a^', '## ^a'],
  ['{Home}', '- ^a', '- ^a'],
  ['{Shift>}{Home}{/Shift}x', '> 1. a b^', '> 1. x^'],
  ['{Control>}{Home}{/Control}b ', '# a\n\nc^', '# b ^a\n\nc'],
  ['{End}{End}x', '^a  \nb', 'ax^  \nb'],
  ['{Shift>}{End}{/Shift}x', '- ^a\\\n  b', '- x^\\\n  b'],
  ['{ArrowLeft}x{ArrowRight}{ArrowRight}{ArrowRight}x', 'a  \n^b', 'ax  \nx^b'],
  ['{ArrowRight}x', 'a^\n- b', 'a\n- x^b'],
  ['{Shift>}{ArrowDown}{/Shift}x', '^a\n- b', 'x^\n- b'],
  ['{Shift>}{ArrowDown}{/Shift}x', '- ^a\n- b', '- x^\n- b'],
  ['{Shift>}{ArrowDown}{/Shift}x', '## ^a\n\nb', '## x^\n\nb'],
  ['{Shift>}{ArrowDown}{/Shift}{Delete}', '^a\n## b', '^## b'],
  ['{Shift>}{ArrowDown}{/Shift}{Delete}', '## ^a\n\nb', '^\nb'],
  ['{Shift>}{Home}{/Shift}**', 'a b^', '**^a b^**'],
  ['`', '^ a^ b', ' `^a^` b'],
  ['_', 'a ^b^', 'a _^b^_'],
  ['*', 'a^\n^b', 'a*^b'],
  ['{Enter}{Enter}{Backspace}{Backspace}', '1. a **b^ c**\n2. d', '1. a **b^ c**\n2. d'],
  ['{Shift>}{Backspace}{/Shift}', '- a\n- ^b', '- a\n\n^b'],
  ['{Backspace}{Backspace}', '1. **a**\n2. ^**b**\n   - c\n3. d', '1. **a^b**\n   - c\n2. d'],
  ['{Backspace}{Backspace}', 'a\n## ^b\nc', 'a^b\n\nc'],
  ['{Backspace}{Backspace}', '1. a\n2. ^\n3. b', '1. a^\n2. b'],
  ['{Enter}x{Backspace}{Backspace}', '- a^ b\n- c', '- a\n\n^b\n\n- c'],
  ['*', 'a ^b', 'a *^b'],
  ['{Shift>}{Enter}{/Shift}b ', '^# a', '\n# b ^a'],
  ['b', '^  - [ ] a', '  - [ ] b^a'],
  ['#', '^# a', '#^# a'],
])('%s in %j: %j', async (keys, text, expected) => {
  expect(await pressKeys(page, text, keys)).toBe(expected);
});

test.each([
  ['behind a link', 1, 'first\nsee [it](a.md)x\n- **b**\nc'],
  ['on the words of an item', 3, 'first\nsee [it](a.md)\n- x\nc'],
])('a press %s', async (_name, presses, expected) => {
  const { editor, view } = page;
  editor.setValue('first\nsee [it](a.md)\n- **b**\nc');
  editor.focus();
  view.dispatch({ selection: { anchor: 0 } });
  const line = view.dom.querySelectorAll<HTMLElement>('.cm-line')[presses === 1 ? 1 : 2];
  if (!line) throw new Error('The line is not shown.');
  const { width, height } = line.getBoundingClientRect();
  const position = { x: width - 20, y: height / 2 };
  await (presses === 1
    ? userEvent.click(line, { position })
    : userEvent.tripleClick(line, { position }));
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe(expected);
});

test('Home and a triple click find the words of a line', async () => {
  const { editor, view } = page;
  editor.setValue('## Old\n- [ ] a\n- b');
  editor.focus();
  await userEvent.tripleClick(view.dom.querySelector('.cm-line') ?? view.dom);
  await userEvent.keyboard('New{ArrowDown}{End}{Home}now {Home}{Home}{Enter}');
  expect(editor.getValue()).toBe('## New\n\n- [ ] now a\n- b');
  await userEvent.keyboard('{End}{Shift>}{Home}{/Shift}c');
  expect(editor.getValue()).toBe('## New\n\n- [ ] c\n- b');
});

const LINK = `[the folder](https://example.com/${'path/'.repeat(40)})`;
const WORDS = 'word '.repeat(50);

test.each([
  ['{End}!', `The notes are in ${LINK} now.^`],
  ['{Shift>}{End}{/Shift}!', '!^'],
  ['{End}{Shift>}{Home}{/Shift}!', '!^'],
  ['{End}{Home}!', `!^The notes are in ${LINK} now.`],
])('a line that is one row without its marks is one for %s', async (keys, expected) => {
  const { editor, view } = page;
  editor.setValue(`first\n\n- The notes are in ${LINK} now.`);
  view.dispatch({ selection: { anchor: 0 } });
  const line = view.dom.querySelectorAll('.cm-line')[2];
  if (line) await userEvent.click(line, { position: { x: 28, y: 10 } });
  await userEvent.keyboard(`{Home}${keys}`);
  expect(editor.getValue()).toBe(`first\n\n- ${expected.replace('.^', '.!').replace('^', '')}`);
});

test('rows of a longer line never end within its marks', async () => {
  const text = `${WORDS}${LINK} ${WORDS}`;
  const { editor, view } = page;
  const places = [];
  for (const key of ['{End}', '{Home}']) {
    for (let place = 0; place < text.length; place += 40) {
      editor.setValue(text);
      view.dispatch({ selection: { anchor: place } });
      editor.focus();
      await userEvent.keyboard(key);
      places.push(view.state.selection.main.head);
    }
  }
  const [from, to] = [WORDS.length, WORDS.length + LINK.length];
  expect(new Set(places).size).toBeGreaterThan(4);
  expect(places.filter((place) => from < place && place < to)).toEqual([]);
});

test('what is typed over a word that was clicked twice keeps its marks', async () => {
  const { editor, view } = page;
  editor.setValue('\n_first words_');
  view.dispatch({ selection: { anchor: 0 } });
  const line = view.dom.querySelectorAll<HTMLElement>('.cm-line')[1];
  if (!line) throw new Error('The line is not shown.');
  await userEvent.dblClick(line, {
    position: { x: 20, y: line.getBoundingClientRect().height / 2 },
  });
  await userEvent.keyboard('x');
  expect(editor.getValue()).toBe('\n_x words_');
});
