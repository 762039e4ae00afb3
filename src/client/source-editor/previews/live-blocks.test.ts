import { expect, test } from 'vitest';
import {
  isPreviewBlock,
  keepsLiveSections,
  livePreviewBlocksForSource,
  type LiveSection,
  liveSections,
  updatedLiveSections,
} from './live-blocks.js';

const TABLE = '| a | b |\n| --- | --- |\n| 1 | 2 |';
const MERMAID = '```mermaid\nflowchart TD\n```';

const blocks = (source: string, activeLineNumber?: number) =>
  livePreviewBlocksForSource(source, { activeLineNumber: activeLineNumber ?? null }).map(
    ({ type, startLine, endLine }) => `${type} ${startLine}-${endLine}`,
  );

test.each([
  ['a table to its last row', `text\n${TABLE}\n| 3 |`, ['table 2-4']],
  ['a diagram', `${MERMAID}\n${TABLE}`, ['mermaid 1-3', 'table 4-6']],
  ['a diagram with longer fences', '````Mermaid x\n```\n````', ['mermaid 1-3']],
  ['no deep diagram, but its code', '    ```mermaid\n| a |\n|---|\n    ```\n![](a)', ['image 5-5']],
  ['a table below the code of an item', `10. \`\`\`\n    a\n    \`\`\`\n${TABLE}`, ['table 4-6']],
  ['a table below an item with open code', `- \`\`\`\n  a\n\n${TABLE}`, ['table 4-6']],
  ['nothing behind an open fence', `~~~mermaid\n${TABLE}\n\`\`\``, []],
  ['nothing in the code of a longer fence', `\`\`\`\`md\n\`\`\`\n${TABLE}\n\`\`\`\``, []],
  ['no fence in inline code', `\`\`\`x\`\`\` text\n${TABLE}`, ['table 2-4']],
  [
    'images',
    '<p><img src="a"> <img src="b"></p>\n![](a) text\n  ![a](b)',
    ['image 1-1', 'image 3-3'],
  ],
  [
    'a component over its table',
    `<DataTable\n  title="a > b"\n>\n${TABLE}\n</DataTable>`,
    ['mdx 1-7'],
  ],
  ['a table in an open component', `<DataTable>\n${TABLE}`, ['table 2-4']],
  ['blocks behind frontmatter', `---\n${TABLE}\n---\n${TABLE}`, ['table 6-8']],
  ['nothing in open frontmatter', `---\n${TABLE}`, []],
])('finds %s', (_, source, expected) => {
  expect(blocks(source)).toEqual(expected);
});

test('a block stays text while it is edited, but for tables', () => {
  const source = `${MERMAID}\n${TABLE}\n![](a)`;
  expect(blocks(source, 2)).toEqual(['table 4-6', 'image 7-7']);
  expect(blocks(source, 5)).toEqual(['mermaid 1-3', 'table 4-6', 'image 7-7']);
});

test('tells what a component is', () => {
  expect(livePreviewBlocksForSource('\n<Chart\r\n type="bar"\n/>\n')).toEqual([
    {
      type: 'mdx',
      startLine: 2,
      endLine: 4,
      source: '<Chart\n type="bar"\n/>',
      component: 'Chart',
      attributes: { type: 'bar' },
      openingEndIndex: 2,
      selfClosing: true,
    },
  ]);
});

test('a change leads to the same sections as reading all anew', () => {
  const pieces = [
    '\n\ntext\n---\n```\n````\n~~~\n```mermaid\n![](a)',
    '| a | b |\n| - | - |\n|---|---|\n|---|\n| a |',
    '<Chart>\n<Chart\n>\n</Chart>\n<Chart />',
    '- ```\n  ```\n  a',
  ].flatMap((lines) => lines.split('\n'));
  let seed = 13;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const some = (most: number) =>
    Array.from({ length: 1 + random(most) }, () => pieces[random(pieces.length)] ?? '');

  let lines = some(30);
  let sections: readonly LiveSection[] = liveSections(lines);
  let previews = 0;
  for (let step = 0; step < 1500; step += 1) {
    const from = random(lines.length);
    const removed = Math.min(1 + random(3), lines.length - from);
    const inserted = some(lines.length > 40 ? 1 : 3);
    lines = lines.toSpliced(from, removed, ...inserted);
    const change = {
      fromLine: from + 1,
      oldEnd: from + removed,
      newEnd: from + inserted.length,
    };
    if (!keepsLiveSections(sections, lines[from] ?? '', change)) {
      sections = updatedLiveSections(sections, lines, change);
    }
    expect(sections, JSON.stringify({ step, lines, change })).toEqual(liveSections(lines));
    previews += sections.filter(isPreviewBlock).length;
  }
  expect(previews).toBeGreaterThan(500);
});
