import { beforeAll, expect, test } from 'vitest';
import { type EditorPage, openEditor, pressKeys } from '../testing/editor-page.js';

let page: EditorPage;

beforeAll(async () => {
  page = await openEditor('');
});

test.each([
  ['```\na\n```\n^b', '{Backspace}', '```\na\n```\n^b'],
  ['a^\n```\nb\n```', '{Delete}', 'a^\n```\nb\n```'],
  ['```\na\n```\n^', '{Backspace}', '```\na\n```^'],
  ['```\na\n^b\n```', '{Backspace}', '```\na^b\n```'],
  ['```\na^\n```', '{Delete}', '```\na^\n```'],
  ['```\n^a\n```', '{Backspace}', '```\n^a\n```'],
  ['```\n^\n```', '{Backspace}', '^'],
  ['---\na: b\n---\n^c', '{Backspace}', '---\na: b\n---\n^c'],
  ['---\na: b^\n---', '{Delete}', '---\na: b^\n---'],
  ['a\n\n---\n^b', '{Control>}{Backspace}{/Control}', 'a\n\n---\n^b'],
])('a fence is joined with no text: %j, %s', async (text, keys, expected) => {
  expect(await pressKeys(page, text, keys)).toBe(expected);
});

test.each([
  ['- a\n^\nb', '{Backspace}', '- a^\n\nb'],
  ['- a\n^\nb', '{Delete}', '- a\n\n^b'],
  ['- a\n\n^b', '{Backspace}', '- a^b'],
  ['- a^\n\nb', '{Delete}', '- a^b'],
  ['- a\n\n\n^b', '{Backspace}', '- a\n\n^b'],
  ['- a\n\n  ^b', '{Backspace}', '- a^b'],
  ['- a\n\n^  b', '{Delete}', '- a\n\n^  b'],
  ['- a\n\n  ```\n  ^b\n  ```', '{Backspace}', '- a\n\n  ```\n  ^b\n  ```'],
  ['a^\n\n---', '{Delete}', 'a^\n\n---'],
  ['a^\n\n2. b', '{Delete}', 'a^b'],
  ['a\n\n^b', '{Backspace}', 'a^b'],
  ['a\n^\nb', '{Backspace}', 'a^\n\nb'],
  ['# a\n\n^b', '{Backspace}', '# a\n^b'],
])('an empty line that keeps blocks apart stays: %j, %s', async (text, keys, expected) => {
  expect(await pressKeys(page, text, keys)).toBe(expected);
});

test.each([
  ['- a\n\n^b\n\n^c', '{Delete}', '- a\n\n^c'],
  ['1. a\n   1. ^b\n   2. ^c\n2. d', '{Delete}', '1. a\n^   1. c\n2. d'],
  ['1. a\n2. ^b\n3. ^c', '{Control>}x{/Control}d', '1. a\n2. d^c'],
  ['| a |\n| --- |\n| b |\n^\nc^d', '{Delete}', '| a |\n| --- |\n| b |\n\n^d'],
  ['- a\n- b^\n- c', '{Control>}xzy{/Control}d', '- a\n- d^c'],
  ['# a\n^b\n^---', '{Delete}', '# a\n^---'],
  ['| a |\n|---|\n| b |\n^', '| c |{Shift>}{ArrowUp}{Home}{/Shift}{Delete}', '| a |\n|---|\n^'],
  ['a^b\n\n```\nc^d\n```\n\ne', 'x', 'ax^\n```\nd\n```\n\ne'],
  ['```\na\n^b\n```^\n\nc', '{Delete}', '```\na\n^\n```\n\nc'],
  ['a\n\n^```\nb\n```\n^\nc', '{Delete}', 'a\n\n^\nc'],
  ['a\n\n^b\n\n```\nc\n^', 'x', 'a\n\nx^\n'],
  ['- ^```\n  a\n  ```^\n- b', '{Delete}', '- ^\n- b'],
  ['```\na\n```^\nb\n^\nc', 'x', '```\na\n```\n\nx^\n\nc'],
  ['```\na^b\n```\n\nc^d', '{Delete}', '```\na^\n```\nd'],
  ['a^b\n<Chart\n  x="1"\n>\nc^d\n</Chart>', 'x', 'ax^\n<Chart\n  x="1"\n>\nd\n</Chart>'],
])('what is beside a selection stays what it is: %j, %s', async (text, keys, expected) => {
  expect(await pressKeys(page, text, keys)).toBe(expected);
});

test.each(['| a |\n| --- |\n| 1 |', '```mermaid\nflowchart TD\n```', '<Chart />'])(
  'text takes the place of all that begins or ends with %j',
  async (block) => {
    const all = '{Control>}a{/Control}';
    expect(await pressKeys(page, `^${block}\n\na`, `${all}bc`)).toBe('bc^');
    expect(await pressKeys(page, `a\n\n${block}^`, `${all}bc`)).toBe('bc^');
    expect(await pressKeys(page, block, `${all}bc`)).toBe('bc^');
  },
);
