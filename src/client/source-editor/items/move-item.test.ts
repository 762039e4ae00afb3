import { expect, test } from 'vitest';
import { written } from '../testing/written-text.js';
import { type IndentDirection, moveItem } from './move-item.js';

test.each<[string, IndentDirection, string | null]>([
  ['- a\n- b|', 'indent', '- a\n  - b|'],
  ['1. a\n- b|', 'indent', '1. a\n  - b|'],
  ['10. a\n11. b|', 'indent', '10. a\n    1. b|'],
  ['-   a\n- b|', 'indent', '-   a\n    - b|'],
  ['- a\n  - b\n- c|', 'indent', '- a\n  - b\n  - c|'],
  ['- a\n  - b\n  - c|', 'indent', '- a\n  - b\n    - c|'],
  ['- a\nlazy text\n\n- b|', 'indent', '- a\nlazy text\n\n  - b|'],
  ['- a\n  - b|', 'indent', '- a\n  - b|'],
  ['- a\n\ntext\n\n- b|', 'indent', '- a\n\ntext\n\n  - b|'],
  ['- a|', 'indent', '  - a|'],
  ['  - a|', 'indent', '  - a|'],
  ['1. a\n   - b|', 'outdent', '1. a\n2. b|'],
  ['- a\n  1. b\n     - c|', 'outdent', '- a\n  1. b\n  2. c|'],
  [' 1. a|', 'outdent', '1. a|'],
  ['\t- a|', 'outdent', '- a|'],
  ['- a|', 'outdent', '- a|'],
  ['text|', 'indent', null],
  ['-text|', 'indent', null],
  ['- [ ] a\n- [x] b|', 'indent', '- [ ] a\n  - [x] b|'],
  ['1) a\n2) b|', 'indent', '1) a\n   1) b|'],
  ['- a\n- - b|', 'indent', '- a\n  - - b|'],
  ['- a\n- ```|\n  b\n  ```', 'indent', '- a\n  - ```|\n    b\n    ```'],
  ['- a\n- b\n\n  text|', 'indent', '- a\n  - b\n\n    text|'],

  // The key stays in the text where nothing can move, but not in paragraphs.
  ['- a\n- |b|', 'indent', '- a\n- |b|'],
  ['> text|', 'indent', null],
  ['## text|', 'outdent', null],
  ['```\na|\n```', 'indent', '```\n  a|\n```'],
  ['```\n|\n```', 'indent', '```\n  |\n```'],
  ['```|\na\n```', 'indent', '```|\na\n```'],
  ['- ```\n     a|\n  ```', 'outdent', '- ```\n   a|\n  ```'],
  ['- ```\n  a|\n  ```', 'outdent', '- ```\n  a|\n  ```'],
  ['---\na: b|\n---', 'indent', '---\na: b|\n---'],
  ['---\na:\n- b|\n---', 'indent', '---\na:\n  - b|\n---'],

  // All that belongs to an item moves with it, by the step of its list.
  ['- a\n- b|\n  - c\n\n  d\n- e', 'indent', '- a\n  - b|\n    - c\n\n    d\n- e'],
  ['- a\n- b|\n    - c\n- d', 'indent', '- a\n    - b|\n        - c\n- d'],
  ['- a\n\t- b\n- c|\n\t- d', 'indent', '- a\n\t- b\n\t- c|\n\t\t- d'],
  [
    '- a\n\t- b|\n\t\t- c\n\n\t\t```\n\t\td\n\t\t```',
    'outdent',
    '- a\n- b|\n\t- c\n\n\t```\n\td\n\t```',
  ],
  ['- a\n  1. b|\n  2. c', 'outdent', '- a\n- b|\n  1. c'],
  ['> - a\n> - b|\n>   - c', 'indent', '> - a\n>   - b|\n>     - c'],

  // Numbers are right afterwards, where they were counted.
  ['1. a\n2. b|\n3. c', 'indent', '1. a\n   1. b|\n2. c'],
  ['1. a\n   1. b\n2. c|\n3. d', 'indent', '1. a\n   1. b\n   2. c|\n2. d'],
  ['1. a\n   1. b|\n   2. c\n2. d', 'outdent', '1. a\n2. b|\n   1. c\n3. d'],
  ['1. a\n1. b\n1. c|\n1. d', 'indent', '1. a\n1. b\n   1. c|\n1. d'],
  ['8. a\n   1. b|\n9. c\n   - d', 'outdent', '8. a\n9. b|\n10. c\n    - d'],
])('%j, %s: %j', (text, direction, result) => {
  expect(written(text, moveItem(direction))).toBe(result);
});
