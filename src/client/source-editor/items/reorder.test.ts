import { expect, test } from 'vitest';
import { copyItems } from '../insertion/copy-items.js';
import { liveMarkdown } from '../lines/live-decorations.js';
import { stateOf, written } from '../testing/written-text.js';
import { reorder } from './reorder.js';

test.each([
  // Items pass items, each with all that belongs to it, and numbers stay where they are.
  ['- a\n  - b\n- c|\n\n  d', '- c|\n\n  d\n- a\n  - b'],
  ['1. a\n2. b|\n3. c', '1. b|\n2. a\n3. c'],
  ['9. a\n10. b|\n    - c', '9. b|\n   - c\n10. a'],
  ['8. a\n    - b\n9. c\n10. d|\n    - e', '8. a\n    - b\n9. d|\n    - e\n10. c'],
  ['9. a\n   - b\n10. c|', '9. c|\n10. a\n    - b'],
  ['- a\n- |b\n- c|', '- |b\n- c|\n- a'],
  ['> - a\n> - b|', '> - b|\n> - a'],
  ['- a\n- - b|', '- - b|\n- a'],

  // Nested ones pass the item around them and become of its kind.
  ['1. a\n   - b|\n   - c\n2. d', '1. b|\n2. a\n   - c\n3. d'],

  // At the end of their list they pass the block beside it, into the next list.
  ['1. a\n\n## b\n\n1. c|\n2. d', '1. a\n2. c|\n\n## b\n\n1. d'],
  ['* a\n\nb\n\n- c|', '* a\n\n- c|\n\nb'],
  ['- a|', '- a|'],

  // Blocks pass blocks, and stay apart.
  ['a\n\nb|', 'b|\n\na'],
  ['a\n|\n\nb|', '|b|\n\n\na'],
  ['- a\n- b\n\nc|', 'c|\n\n- a\n- b'],
  ['1. a\n2. b\n\nc|\n\n3. d', 'c|\n\n1. a\n2. b\n3. d'],
  ['a\nb\n\nc|\nd', 'c|\nd\n\na\nb'],
  ['a\nb|', 'b|\na'],
  ['## a\nb|\n## c', 'b|\n\n## a\n\n## c'],
  ['a\n\n> b|', '> b|\n\na'],
  ['> a\n>\n> b|', '> b|\n>\n> a'],
  ['a\n|\nb', 'a\n|\nb'],
  ['a\n|\nb|', '|b|\n\na'],

  // Lines of code stay between their fences, and nothing comes before the frontmatter.
  ['```\na\nb|\n```', '```\nb|\na\n```'],
  ['```\na\nb|', '```\nb|\na'],
  ['a\n\n```\nb|\n```', 'a\n\n```\nb|\n```'],
  ['a\n\n```|\nb\n```', '```|\nb\n```\n\na'],
  ['---\na:\n  - b\nc: d|\n---', '---\nc: d|\na:\n  - b\n---'],
  ['`a`\n`b`|', '`b`|\n`a`'],
  ['a\n\n> - b|', 'a\n\n> - b|'],
  ['---\na: b\n---\n\nc|', '---\na: b\n---\n\nc|'],
])('Alt+ArrowUp in %j: %j', (text, result) => {
  expect(written(text, reorder('above'))).toBe(result);
});

test.each([
  ['1. a|\n   - b\n2. c', '1. c\n2. a|\n   - b'],
  ['1. a\n   - b\n   - c|\n\n   d\n2. e', '1. a\n   - b\n\n   d\n2. c|\n3. e'],
  ['1. a\n2. c|\n\n## b\n\n1. d', '1. a\n\n## b\n\n1. c|\n2. d'],
  ['- a\n\n  > b|\n\n- c', '- c\n\n- a\n\n  > b|'],
  ['  - a|\n    - b\n- c', '- c\n- a|\n  - b'],
  ['> a|\n>\n> ~~~\n> b\n> ~~~', '> ~~~\n> b\n> ~~~\n>\n> a|'],
  ['> a\n> b|\n>\n> c', '> c\n>\n> a\n> b|'],
  ['a|\n\n- b\n- c', '- b\n- c\n\na|'],
  ['a|\nb\n\nc', 'b\na|\n\nc'],
])('Alt+ArrowDown in %j: %j', (text, result) => {
  expect(written(text, reorder('below'))).toBe(result);
});

test.each([
  ['1. a|\n   - b\n2. c', '1. a\n   - b\n2. a|\n   - b\n3. c'],
  ['> - a\n>   - |b\n>   - c|', '> - a\n>   - b\n>   - c\n>   - |b\n>   - c|'],
  ['a|', null],
  ['- ```\n  a|\n  ```', null],
])('Shift+Alt+ArrowDown in %j: %j', (text, result) => {
  expect(written(text, copyItems({ isCursorBelow: true }))).toBe(result);
});

test('a text passes a table with all its rows, also those with fewer cells', () => {
  const table = '| a | b |\n| --- | --- |\n| 1 | 2 |\n| 3 |';
  let { state } = stateOf('', liveMarkdown).update({
    changes: { from: 0, insert: `Text\n\n${table}` },
  });
  reorder('below')({ state, dispatch: (transaction) => ({ state } = transaction) });
  expect(state.doc.toString()).toBe(`${table}\n\nText`);
});
