import { expect, test } from 'vitest';
import {
  activeOutlineIdForSourceLine,
  createOutlineActiveViewportState,
  outlineItemsFromHeadings,
} from './outline.js';

/** Headings written as "h2 Title", with their titles as ids. */
function items(...headings: readonly string[]) {
  return outlineItemsFromHeadings(
    headings.map((heading, index) => {
      const [tagName = '', text = ''] = heading.split(' ');
      return { id: text, text: ` ${text} `, tagName, sourceLine: (index + 1) * 10 };
    }),
  );
}

test.each([
  [
    ['H1 title', 'H2 a', 'H3 b', 'H2 c'],
    ['a 1', 'b 2', 'c 1'],
  ],
  [
    ['h1 a', 'h1 b'],
    ['a 1', 'b 1'],
  ],
  [
    ['h2 a', 'h1 b'],
    ['a 1', 'b 1'],
  ],
  [
    ['h2 a', 'h4 b', 'h3 c', 'h6 d', 'h3 ', 'p e'],
    ['a 1', 'b 2', 'c 2'],
  ],
  [['h1 title'], []],
])('the headings %j are listed as %j', (headings, expected) => {
  expect(items(...headings).map(({ title, depth }) => `${title} ${depth}`)).toEqual(expected);
});

test('a line belongs to the heading above it', () => {
  const outline = items('h2 a', 'h2 b');
  const active = (line: number) => activeOutlineIdForSourceLine(line, outline);
  expect([3, 10, 19, 20, Number.NaN].map(active)).toEqual(['', 'a', 'a', 'b', 'a']);
  const unplaced = outlineItemsFromHeadings([{ id: 'a', text: 'a', tagName: 'h2' }]);
  expect(activeOutlineIdForSourceLine(3, unplaced)).toBe('a');
  expect(activeOutlineIdForSourceLine(3, [])).toBe('');
});

test('the outline follows the reader, but not its own clicks', () => {
  const state = createOutlineActiveViewportState();
  const steps = [
    ['a.md', 'one'],
    ['a.md', 'one'],
    ['b.md', 'one'],
    ['b.md', ''],
    ['b.md', ''],
  ] as const;
  const actions = steps.map(([documentPath, activeId]) =>
    state.transition({ documentPath, activeId }),
  );
  expect(actions).toEqual(['center', 'preserve', 'center', 'top', 'preserve']);
  const click = { documentPath: 'b.md', activeId: 'two', preserveViewport: true };
  expect(state.transition(click)).toBe('preserve');
  state.reset();
  expect(state.transition({ documentPath: 'b.md', activeId: 'two' })).toBe('center');
});
