import { replaceMarkdownTableCell } from '../src/content/tables/pipe-table-editing.js';
import { markdownTableBlockAtLines } from '../src/content/tables/pipe-table.js';
import { type Benchmark, medianTime } from './benchmark.js';

const LINES = [
  '| Id | Name | Price | State | Remark |',
  '|---:|:-----|------:|-------|--------|',
  ...Array.from(
    { length: 1000 },
    (_, id) => `| ${id} | Part ${id} | 12.50 | **open** | see \`a|b\`, then [more](more.md) |`,
  ),
];

function editLastCell(): void {
  const block = markdownTableBlockAtLines(LINES, 0);
  const edit = block && replaceMarkdownTableCell(block.source, 1000, 4, 'done');
  if (!edit?.changed) throw new Error('The table was not edited.');
}

export const pipeTable: Benchmark = {
  name: 'Open and edit a cell of a table with 1,000 rows',
  goal: 'less than one frame, 16 ms',
  async measure() {
    const time = await medianTime(editLastCell, 75);
    return { result: `${time.toFixed(1)} ms`, ok: time < 16 };
  },
};
