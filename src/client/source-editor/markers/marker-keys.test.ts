import { expect, test } from 'vitest';
import { written } from '../testing/written-text.js';
import { backspaceAtMarker, deleteBeforeMarker, enterAtMarker, lineWithin } from './marker-keys.js';

test.each([
  ['- a\n- |', '- a\n\n|'],
  ['1. a\n2. |\n3. b', '1. a\n\n|\n\n2. b'],
  ['- a\n\n- |', '- a\n\n|'],
  ['1. a\n   - |\n   - b', '1. a\n2. |\n   - b'],
  ['- [x] a\n    1. b\n    2. |', '- [x] a\n    1. b\n- [ ] |'],
  ['> a\n> |', '> a\n\n|'],
  ['> - a\n> - |', '> - a\n>\n> |'],
  ['- a\n  > b\n  > |', '- a\n  > b\n\n  |'],
  ['Items:\n- |a', 'Items:\n\n- \n- |a'],
  ['1. |a\n2. b', '1. \n2. |a\n3. b'],
  ['- a\n-| b', '- a\n- \n-| b'],
  ['1. a\n1. |b', '1. a\n1. \n1. |b'],
  ['- [x] |a', '- [ ] \n- [x] |a'],
  ['> |a', '> \n> |a'],
  ['a\n## |b', 'a\n\n## |b'],
  ['- a| b\n  - c', '- a\n- |b\n  - c'],
  ['- a |b| c\n  d', '- a\n- |c\n  d'],
  ['- a\n  b|\n- c', '- a\n  b\n- |\n- c'],
  ['- a  \n  |', '- a\n- |'],
  ['- a\n\n  b|', '- a\n\n  b\n  |'],
  ['- a\n\n  b\n\n  |', '- a\n\n  b\n- |'],
  ['> a| b', '> a\n> |b'],
  ['a|  \nb', 'a\n|  \nb'],
  ['## a |b\nc', '## a\n|b\n\nc'],
  ['- [x] a|\n\n- [ ] b', '- [x] a\n\n- [ ] |\n\n- [ ] b'],
  ['- a|\n\n- b\n- c', '- a\n- |\n\n- b\n- c'],
  ['9. a|\n   - b\n10. c', '9. a\n10. |\n    - b\n11. c'],
  ['1. a|\n1. b', '1. a\n1. |\n1. b'],
  ['- a\n-   b|', '- a\n-   b\n- |'],
  ['- [ ]  a\n- [x]   b|\n- c', '- [ ]  a\n- [x]   b\n- [ ]  |\n- c'],
  ['1.  a|', '1.  a\n2.  |'],
  ['|- a', null],
  ['## a|', null],
  ['```\n- |', null],
  ['> ```\n> a|\n> ```', '> ```\n> a\n> |\n> ```'],
  ['> - ```sh|', '> - ```sh\n>   |'],
  ['> ```\n> > a\n|> b\n> ```', '> ```\n> > a\n> \n> |b\n> ```'],
  ['1. a\n\n   ```\n     b |c\n   ```', '1. a\n\n   ```\n     b \n     |c\n   ```'],
  ['- ```\n  a\n  ```|', '- ```\n  a\n  ```\n  |'],
])('Enter in %j: %j', (text, result) => {
  expect(written(text, enterAtMarker)).toBe(result);
});

test.each([
  ['a| b', 'a  \n|b'],
  ['> 1. a |b', '> 1. a  \n>    |b'],
  ['- |a', '- \n  |a'],
  ['- a  \n  |\n- b', '- a  \n  \n  |\n- b'],
  ['|', '\n|'],
  ['a|  \nb', 'a  \n|  \nb'],
  ['a |b| c', 'a  \n|c'],
  ['- ## a|', '- ## a\n- |'],
  ['|- a', null],
  ['## a|', null],
  ['```\na|\n```', null],
])('Shift+Enter in %j: %j', (text, result) => {
  expect(written(text, lineWithin)).toBe(result);
});

test.each([
  ['- a\n- |', '- a\n\n|'],
  ['- a\n  - |', '- a\n- |'],
  ['- a\n- |b\n- c', '- a\n\n|b\n\n- c'],
  ['- a\n- |b\n---', '- a\n\n|b\n\n---'],
  ['1. |a\n2. b', '|a\n\n1. b'],
  ['- a\n- |b\n    - c', '- a\n\n|b\n- c'],
  ['1. a\n   - |b', '1. a\n\n   |b'],
  ['> |a\n> b', '|a\n\n> b'],
  ['> a\n> |b', '> a|b'],
  ['> a\n>\n> |b', '> a|b'],
  ['> - a\n>\n> |b', '> - a|b'],
  ['- a  \n  |b', '- a |b'],
  ['- a\n  - b\n\n  |c', '- a\n  - b|c'],
  ['- a  \n  |', '- a|'],
  ['a\n## |b\nc', 'a\n\n|b\n\nc'],
  ['- a|', null],
  ['a\n|b', null],
  ['a\n  |b', null],
  ['a\n```text\n|\n```\nb', 'a\n|\nb'],
  ['a\n\n```|\n\n```', 'a\n\n|'],
  ['> - ```\n>   ``|`', '> - |'],
  ['- a\n  ```sh\n  |\n  ```', '- a\n  |'],
  ['```te|\n\n```', null],
  ['```|\na\n```', null],
  ['```\n\n|\n```', null],
  ['> ```\n> a\n> |b', '> ```\n> a|b'],
  ['> ```\n> |a\n> ```', '> ```\n> |a\n> ```'],
  ['> ```\n> a\n> |```', '> ```\n> a\n> |```'],
  ['> ```\n> a\n> \n> |```', '> ```\n> a\n> |```'],
  ['- ```\n  a\n  |', '- ```\n  a|'],
])('Backspace in %j: %j', (text, result) => {
  expect(written(text, backspaceAtMarker)).toBe(result);
});

test.each([
  ['- a|\n- b', '- a|b'],
  ['1. a|\n2. b\n3. c', '1. a|b\n2. c'],
  ['1. a|\n   1. b\n      1. c\n   2. d', '1. a|b\n   1. c\n   2. d'],
  ['- a\n  1. b|\n  2. c\n     1. d\n  3. e', '- a\n  1. b|c\n     1. d\n  2. e'],
  ['a|\n## b', 'a|b'],
  ['a|\n1. b\n    - c\n2. d', 'a|b\n- c\n1. d'],
  ['> a|\n> b', '> a|b'],
  ['> a|\n>\n> b', '> a|b'],
  ['a|\n## b\nc', 'a|b\n\nc'],
  ['a|  \nb', 'a |b'],
  ['|\n- b', null],
  ['a|\nb', null],
])('Delete in %j: %j', (text, result) => {
  expect(written(text, deleteBeforeMarker)).toBe(result);
});
