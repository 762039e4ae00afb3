import { expect, test } from 'vitest';
import { createRandom, type Random } from '../src/testing/random.js';
import { joinTexts } from './joined-texts.js';

/** By hand: `SEED=7 CASES=5000 npx vitest run joined-texts`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const CASES = Number(process.env['CASES'] ?? 300);

/** What somebody did to one line: its text now, if it is still there, and a new one below. */
interface LineEdit {
  readonly line: string | null;
  readonly below: string | null;
}

function editsOf(name: string, lines: readonly string[], random: Random) {
  const edits: LineEdit[] = [];
  for (const [index, line] of lines.entries()) {
    const kind = random.below(12);
    const word = `${name}${index}`;
    // Who writes below a line and deletes the next one has replaced that.
    if (kind === 0 && !edits.at(-1)?.below) edits.push({ line: null, below: null });
    else if (kind === 1 && line) edits.push({ line: `${line} ${word}`, below: null });
    else if (kind === 2 && line)
      edits.push({ line: line.replace(/ .*? /, ` ${word} `), below: null });
    else if (kind === 3) {
      edits.push({ line, below: random.chance(0.3) ? `both${index} wrote this` : `new ${word}` });
    } else edits.push({ line, below: null });
  }
  return edits;
}

const written = (edits: readonly LineEdit[]) =>
  edits
    .flatMap(({ line, below }) => [line, below])
    .filter((line) => line !== null)
    .map((line) => `${line}\n`)
    .join('');

const withoutEmptyLines = (text: string) => text.replace(/\n+/g, '\n');

const CONFLICT = '<<<<<<< HEAD\nb\n=======\nB\n>>>>>>> topic\n';

test.each([
  [
    'a merge stops in the line',
    'a\nb\nc\n',
    'a\nb mine\nc\n',
    `a\n${CONFLICT}c\n`,
    'a\n<<<<<<< HEAD\nb mine\n=======\nB\n>>>>>>> topic\nc\n',
    true,
  ],
  [
    'and beside it',
    'a\nb\nc\n',
    'a\nmine\nb\nc\n',
    `a\n${CONFLICT}c\n`,
    `a\nmine\n${CONFLICT}c\n`,
    true,
  ],
  [
    'in other words there',
    'a\nx\nc\n',
    'a\nmine\nc\n',
    `a\n${CONFLICT}c\n`,
    'a\n<<<<<<< HEAD\nmine\n=======\nB\n>>>>>>> topic\nc\n',
    false,
  ],
  ['a merge is settled', `a\n${CONFLICT}c\n`, 'a\nB\nc\n', `a\n${CONFLICT}C\n`, 'a\nB\nC\n', true],
  [
    'others settle it where somebody writes',
    `a\n${CONFLICT}c\n`,
    `a\n${CONFLICT}c\n`.replace('b', 'b mine'),
    'a\nB\nc\n',
    `a\n${CONFLICT}c\n`.replace('b', 'b mine'),
    false,
  ],
  ['blanks go', 'one \n\n\ntwo', 'one more\n\n\ntwo', 'one\n\ntwo', 'one more\n\ntwo', true],
  [
    'empty lines go beside a new paragraph',
    'one\n\n\ntwo',
    'one\n\nmine\n\ntwo',
    'one\n\ntwo',
    'one\n\nmine\n\ntwo',
    true,
  ],
  [
    'a paragraph comes where empty lines went',
    'one\n\n\ntwo',
    'one\n\ntwo',
    'one\n\ntheirs\n\ntwo',
    'one\n\ntheirs\n\ntwo',
    true,
  ],
  ['both take empty lines', 'a\n\n\n\nb', 'a\n\nb', 'A\n\nb', 'A\n\nb', true],
  [
    'a paragraph is wrapped anew',
    'one two\nthree four\n',
    'one two\nthree and four\n',
    'one\ntwo three\nfour\n',
    'one two\nthree and four\n',
    true,
  ],
  [
    'an item is wrapped',
    '- one two three',
    '- one two three four',
    '- one two\n  three',
    '- one two three four',
    true,
  ],
  [
    'an indent comes',
    '- one\n- two',
    '- one\n- two more',
    '- one\n  - two',
    '- one\n- two more',
    false,
  ],
  ['an empty line comes', 'one\ntwo', 'one\ntwo more', 'one\n\ntwo.', 'one\n\ntwo more', false],
  ['a sign comes between blanks', 'a 5', 'a 5 more', 'a > 5', 'a 5 more', false],
  ['both append a paragraph', 'a\n', 'a\n\nmine\n', 'a\n\ntheirs\n', 'a\n\nmine\n\ntheirs\n', true],
  ['both append an item', '- a\n', '- a\n- mine', '- a\n- theirs\n', '- a\n- mine\n- theirs', true],
  ['both write the same', 'a\n', 'a\nx\nmine\n', 'a\nx\ntheirs\n', 'a\nx\nmine\ntheirs\n', true],
  [
    'both append code',
    'a\n',
    'a\n```\nmine\n```\n',
    'a\n```\ntheirs\n```\n',
    'a\n```\nmine\n```\n```\ntheirs\n```\n',
    true,
  ],
  [
    'the next task is ticked, and one comes',
    '- [ ] a\n- [ ] b\n',
    '- [ ] a mine\n- [ ] b\n',
    '- [x] a\n- [x] b\n- [ ] c\n',
    '- [ ] a mine\n- [x] b\n- [ ] c\n',
    false,
  ],
])('%s: joined line by line', (_case, earlier, own, others, text, isWhole) => {
  expect(joinTexts(earlier, own, others)).toEqual({ text, isWhole });
});

test.each([
  ['a b c d e', 'A b c d e', 'a b c d E', 'A b c d E', true],
  ['a b c d e', 'new a b c d e', 'a b d e f', 'new a b d e f', true],
  ['a b c d e', 'a b c d e', 'x b c d y', 'x b c d y', true],
  ['a b c d e', 'a c d e', 'a b c new d E', 'a c new d E', true],
  ['a b c', 'A b c', 'X b c', 'A b c', false],
  ['a b c', 'A b c', 'a B c', 'A B c', true],
  ['a b', 'a b own', 'a b theirs', 'a b own theirs', true],
  ['a b c d e', 'a new b C d e', 'x a b X d E', 'x a new b C d E', false],
])('of %j, %j and %j make %j', (earlier, own, others, merged, isWhole) => {
  const [first = '', second = '', third = '', text] = [earlier, own, others, merged].map((words) =>
    words.replaceAll(' ', '\n'),
  );
  expect(joinTexts(first, second, third.replaceAll('\n', '\r\n'))).toEqual({ text, isWhole });
});

test('a text may have any number of lines', () => {
  const text = 'a\n'.repeat(200_000);
  expect(joinTexts(text, `mine\n${text}`, `${text}theirs\n`).text).toBe(`mine\n${text}theirs\n`);
  const deleted = joinTexts(text.slice(0, 40_000), 'a\n', 'a\n');
  expect(deleted).toEqual({ text: 'a\n', isWhole: true });
  expect(joinTexts('', text, `${text}theirs\n`).text).toBe(`${text}theirs\n`);
  const conflicts = CONFLICT.repeat(60_000);
  const settled = 'B\n'.repeat(60_000);
  expect(joinTexts(conflicts, `${conflicts}mine\n`, settled).text).toBe(`${settled}mine\n`);
});

test('a formatter changes hundreds of lines around the one that is written', () => {
  const lines = Array.from({ length: 2000 }, (_, index) =>
    index % 3 === 0 ? `Paragraph ${index}` : `* item ${index}`,
  );
  const [earlier, others] = [lines.join('\n'), lines.join('\n').replaceAll('*', '-')];
  const write = (text: string) => text.replace('Paragraph 999\n', 'Paragraph 999 mine\n');
  const joined = { text: write(others), isWhole: true };
  expect(joinTexts(earlier, write(earlier), others)).toEqual(joined);
});

test('an agent ticks all boxes of a long list in which somebody adds an item', () => {
  const earlier = Array.from({ length: 300 }, (_, index) => `- [ ] item ${index}\n`).join('');
  const add = (text: string) => text.replace(/(?=.* item 150\n)/, '- [ ] mine\n');
  const others = earlier.replaceAll('[ ]', '[x]');
  expect(joinTexts(earlier, add(earlier), others)).toEqual({ text: add(others), isWhole: true });
});

test('an agent ticks a long list and sorts it while somebody adds a line to one of its items', () => {
  const items = Array.from({ length: 300 }, (_, index) => `- [ ] item ${index}\n`);
  const own = items.join('').replace('item 150\n', 'item 150\n  mine\n');
  const others = items.toReversed().join('').replaceAll('[ ]', '[x]');
  expect(joinTexts(items.join(''), own, others).isWhole).toBe(false);
});

test('whatever two people do to the lines of a text, each of their changes is there once', () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + CASES; seed += 1) {
    const random = createRandom(seed);
    const count = 1 + random.below(8);
    const lines = Array.from({ length: count }, (_, index) =>
      index % 3 === 1 && index + 2 < count && random.chance(0.5)
        ? ''
        : `line${index} has${index} some${index} words${index}`,
    );
    const own = editsOf('own', lines, random);
    const others = editsOf('others', lines, random);
    let isWhole = true;
    const both = lines.flatMap((line, index): LineEdit[] => {
      const [mine, theirs] = [own[index], others[index]];
      if (!mine || !theirs) return [];
      isWhole &&= [line, theirs.line].includes(mine.line) || theirs.line === line;
      return [
        { line: mine.line === line ? theirs.line : mine.line, below: mine.below },
        { line: null, below: theirs.below === mine.below ? null : theirs.below },
      ];
    });
    const earlier = lines.map((line) => `${line}\n`).join('');
    const joined = joinTexts(earlier, written(own), written(others));
    // Of two empty lines either may have gone.
    expect(joined.isWhole, `seed ${seed}`).toBe(isWhole);
    expect(withoutEmptyLines(joined.text), `seed ${seed}`).toBe(withoutEmptyLines(written(both)));
    const again = joinTexts(earlier, joined.text, written(others));
    expect(withoutEmptyLines(again.text), `seed ${seed}, joined again`).toBe(
      withoutEmptyLines(joined.text),
    );
  }
});
