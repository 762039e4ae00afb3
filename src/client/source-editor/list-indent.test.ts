import { expect, test } from 'vitest';
import { type IndentDirection, listItemIndentChange } from './list-indent.js';

/** Moves the last line of a text. */
function moved(text: string, direction: IndentDirection): string | null {
  const above = text.split('\n');
  const line = above.pop() ?? '';
  const change = listItemIndentChange(line, direction, above.reverse());
  return change && change.insert + line.slice(change.to);
}

test.each<[string, IndentDirection, string | null]>([
  ['- a\n- b', 'indent', '  - b'],
  ['1. a\n- b', 'indent', '   - b'],
  ['10. a\n11. b', 'indent', '    11. b'],
  ['-   a\n- b', 'indent', '    - b'],
  ['- a\n  - b\n- c', 'indent', '  - c'],
  ['- a\n  - b\n  - c', 'indent', '    - c'],
  ['- a\nlazy text\n\n- b', 'indent', '  - b'],
  ['- a\n  - b', 'indent', null],
  ['- a\n\ntext\n\n- b', 'indent', '  - b'],
  ['- a', 'indent', '  - a'],
  ['  - a', 'indent', null],
  ['1. a\n   - b', 'outdent', '- b'],
  ['- a\n  1. b\n     - c', 'outdent', '  - c'],
  [' 1. a', 'outdent', '1. a'],
  ['\t- a', 'outdent', '  - a'],
  ['- a', 'outdent', null],
  ['text', 'indent', null],
  ['-text', 'indent', null],
])('%j, %s: %j', (text, direction, line) => {
  expect(moved(text, direction)).toBe(line);
});
