import { readFileSync } from 'node:fs';
import type { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { publishedLines } from '../../../content/markdown/published-lines.js';
import type { TextRange } from '../../../types/source-lines.js';
import { liveMarkdown } from '../lines/live-decorations.js';
import { previewsAt } from '../previews/live-previews.js';
import { copied, cut, dragged, pasted } from '../testing/clipboard.js';
import { stateOf } from '../testing/written-text.js';
import { isItem, whatStandsAt } from '../text-structure.js';
import { writingRules } from '../writing-rules.js';

/** By hand: `SEED=7 CASES=5000 npx vitest run rearranged-text`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const CASES = Number(process.env['CASES'] ?? 300);

const RICH = `---
title: Plan
owner: Ana
---

# Plan for the **autumn**

See [the notes](notes.md) and \`code\`, then *go on*
in a second line.

1. one
   - nested **bold** words
   - second
     - deeper [link](a.md)

   a paragraph
2. two
3. three

- [ ] open task
- [x] done task
  - [ ] its part

## Quotes

> quoted *text*
> twice
>
> - in the quote
>   1. counted
> - another

| Name | Value |
| --- | ---: |
| first | 1 |
| second | 2 |

\`\`\`sh
npm install
  npm test
\`\`\`

- one

- two

  \`\`\`js
  let a = 1;
  \`\`\`

### The last part

10. ten
11. eleven
    - below

After the list
`;

const DOCUMENTS = [
  RICH,
  ...['README.md', 'docs/architecture.md', 'docs/before-a-release.md'].map((path) =>
    readFileSync(path, 'utf8'),
  ),
];

/** Numbers from 0 to 1, the same for each seed. */
function randomBy(seed: number): () => number {
  let last = seed * 7919;
  return () => {
    last = (last * 48271) % 2147483647;
    return last / 2147483647;
  };
}

const EDITORS = DOCUMENTS.map((text) => {
  const state = stateOf('', [writingRules, liveMarkdown]);
  return state.update({ changes: { from: 0, insert: text } }).state;
});

/** Selects as the mouse does, up to the key that comes next. */
function select(state: EditorState, anchor: number, head = anchor): EditorState {
  const press = state.update({ selection: { anchor, head }, userEvent: 'select.pointer' });
  return press.state.update({ selection: press.newSelection }).state;
}

/** What becomes of a selected stretch that is pasted where it was, by different ways. */
function broughtBack(state: EditorState, elsewhere: number): Readonly<Record<string, EditorState>> {
  const clipboard = copied(state);
  const left = cut(state);
  const place = left.selection.main.head;
  // In a line that shows its marks, a second press reaches each place.
  const away = select(left, Math.floor(elsewhere * left.doc.length));
  const again = select(select(away, place), place);
  return {
    'at once': pasted(left, clipboard),
    later: pasted(again, clipboard),
    'over itself': pasted(state, clipboard),
  };
}

const MARKER = /^[\s>]*(?:(?:[-*+]|\d+[.)])(?:\s+|$))+(?:\[[ x]\]\s+)?/i;

/** The words of all lines, each with the kind of its block. An empty item is one without words. */
function wordsOf(text: string): readonly string[] {
  const { blocks, starts } = publishedLines(text);
  const words = text.split('\n').map((line, number) => {
    const kind = blocks[number] ?? '';
    const isInItem = /list_item (?!.*fence)/.test(`${kind} `) && MARKER.test(line);
    const own = line.replace(isInItem ? MARKER : /^[\s>]*/, '').trim();
    const start = isInItem ? 'item' : starts[number] ? 'beginning' : 'going on';
    return own === '' && !isInItem ? '' : `${start} ${kind.split(' ').at(-1)} ${own}`;
  });
  return words.filter((each) => each !== '').toSorted();
}

/** Whether what is written below a text would be code. */
const isLeftOpen = (text: string): boolean =>
  publishedLines(`${text}\n\nbelow`).blocks.at(-1)?.includes('fence') === true;

/** The lines of the innermost item, or else of the block, that a place belongs to. */
function blockAt(state: EditorState, place: number): TextRange | null {
  const { containers, around } = whatStandsAt(state, place);
  const block = containers.findLast(isItem) ?? around.at(-2);
  if (!block || block.name === 'Frontmatter') return null;
  return { from: state.doc.lineAt(block.from).from, to: state.doc.lineAt(block.to).to };
}

/** Moves a whole block, by its lines, from Home with Shift+ArrowDown, or with the mouse. */
function moved(state: EditorState, random: () => number): EditorState | null {
  const block = blockAt(state, random() * state.doc.length);
  if (!block || block.to === state.doc.length) return null;
  const { wordsFrom } = whatStandsAt(state, block.from);
  const below = whatStandsAt(state, block.to + 1);
  const way = random();
  const placeIn = (to: EditorState) => {
    const { line, ...place } = whatStandsAt(to, random() * to.doc.length);
    if (place.isLiteral || previewsAt(to, line.from).length > 0) return null;
    const isWithin = place.around.some(
      ({ name, from }) => name === 'Paragraph' && from < line.from,
    );
    return isWithin || random() < 0.5 ? line.to : place.wordsFrom;
  };
  if (way < 0.3) {
    const place = placeIn(state);
    if (place === null || (block.from <= place && place <= block.to + 1)) return null;
    return dragged(select(state, wordsFrom, block.to), place);
  }
  const selected =
    way < 0.5
      ? select(state, block.from, below.line.from)
      : way < 0.7
        ? select(state, wordsFrom, block.to)
        : select(select(state, block.from), wordsFrom, below.wordsFrom);
  const clipboard = copied(selected);
  const left = cut(selected);
  const place = placeIn(left);
  // Words without a marker or a line break join others.
  const isBlock = /^(?:[-*+>]|#+|\d+[.)])\s|\n$/.test(clipboard.text);
  return place === null || !isBlock ? null : pasted(select(left, place), clipboard);
}

test('what is taken comes back as it was, and whole blocks are elsewhere what they were', () => {
  const faults: string[] = [];
  for (let seed = FIRST_SEED; seed < FIRST_SEED + CASES; seed += 1) {
    const random = randomBy(seed);
    const state = EDITORS[Math.floor(random() ** 2 * EDITORS.length)] ?? stateOf('');
    const { doc } = state;
    const from = Math.floor(random() * doc.length);
    const to = Math.min(doc.length, from + Math.ceil(random() ** 2 * 250));
    for (const selected of [select(state, from, to), select(state, from)]) {
      const { text } = copied(selected);
      if (text.trim() === '') continue;
      if (text.includes('\n') && isLeftOpen(text)) {
        faults.push(`seed ${seed}, ${from} to ${to}, copied with one fence`);
      }
      const results = broughtBack(selected, random());
      for (const [way, { doc: result }] of Object.entries(results)) {
        if (way !== 'over itself' || !selected.selection.main.empty) {
          if (!result.eq(doc)) faults.push(`seed ${seed}, ${from} to ${to}, ${way}`);
        }
      }
    }
    const after = moved(state, random) ?? state;
    const [before, now] = [state, after].map((each) => wordsOf(each.doc.toString()));
    // A block that comes between the lines of a paragraph parts these.
    const isKept = (words: string) =>
      now?.includes(words) || now?.includes(words.replace(/^going on/, 'beginning'));
    const lost = before?.filter((words) => !isKept(words)) ?? [];
    if (lost.length > 0 || before?.length !== now?.length) {
      faults.push(`seed ${seed}, moved: ${lost.join()}`);
    }
  }
  expect(faults).toEqual([]);
});
