import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { minimalDocumentChange } from '../text-changes.js';
import { movedCell } from './moves.js';

const TABLE = [
  '| Task | Owner |',
  '|---|---|',
  '| Write | Ann |',
  '| Read | Bo |',
  '| Cook | Cy |',
];

function rowAfter(lines: readonly string[], row: number): string | null | undefined {
  const { doc } = EditorState.create({ doc: ['', ...TABLE, ''].join('\n') });
  const text = lines.join('\n');
  const change = minimalDocumentChange(doc.toString(), text);
  const { changes, newDoc } = EditorState.create({ doc }).update({ changes: change });
  const moved = movedCell({ before: doc, after: newDoc, changes }, { startLine: 2, row });
  return moved && lines[moved.startLine + (moved.row === 0 ? -1 : moved.row)];
}

const [header = '', separator = '', write = '', read = '', cook = ''] = TABLE;

test.each([
  ['lines above the table', ['Text', '', ...TABLE]],
  ['a row above', ['', header, separator, write, '| Run | Di |', read, cook]],
  ['a row below', ['', header, separator, write, read, '| Run | Di |', cook]],
  ['lines above and a row below', ['x', '', ...TABLE, '| Run | Di |']],
  ['a row less', ['', header, separator, read, cook]],
  ['another order', ['', header, separator, cook, read, write]],
  ['the reverse order of others', ['', header, separator, read, cook, write]],
  ['another table above', ['', '| a |', '|---|', '', ...TABLE]],
])('a cell stays in its row after %s', (_change, lines) => {
  expect(rowAfter(lines, 2)).toBe(read);
});

test('a cell stays in its row when others fill that in and add one below', () => {
  const lines = ['', header, separator, write, '| Read | Eve |', '| Run | Bo |', cook];
  expect(rowAfter(lines, 2)).toBe('| Read | Eve |');
});

test('a cell stays in its row when that was rewritten, and is lost with its table', () => {
  expect(rowAfter(['x', '', header, separator, write, '| Read it | Bo |', cook], 2)).toBe(
    '| Read it | Bo |',
  );
  expect(rowAfter(['Only text.'], 2)).toBeNull();
});
