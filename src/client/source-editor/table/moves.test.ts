import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { createRandom } from '../../../testing/random.js';
import { changesToNewerText } from '../loading/newer-text.js';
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
  const { changes, newDoc } = EditorState.create({ doc }).update({
    changes: [...changesToNewerText(doc.toString(), text)],
  });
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

test('a cell stays in its row, wherever that goes, as long as others leave one of its cells', () => {
  for (let seed = 1; seed <= 500; seed += 1) {
    const random = createRandom(seed);
    const rows: string[] = [];
    const put = (row: string) => rows.splice(random.below(rows.length + 1), 0, row);
    const rewritten = (row: string) =>
      random.chance(0.6) ? row.replace(random.pick([/\w+/, /\w+(?= \|$)/]), 'All new words') : row;
    const own = rewritten(read);
    put(own);
    for (const row of [write, cook]) if (random.chance(0.7)) put(rewritten(row));
    if (random.chance(0.5)) put('| Run | Di |');
    const lines = ['', header, separator, ...rows, ''];
    expect(rowAfter(lines, 2), `seed ${seed}`).toBe(own);
  }
});

test('a cell stays in its row when that was rewritten, and is lost with its table', () => {
  expect(rowAfter(['x', '', header, separator, write, '| Read it | Bo |', cook], 2)).toBe(
    '| Read it | Bo |',
  );
  expect(rowAfter(['Only text.'], 2)).toBeNull();
});
