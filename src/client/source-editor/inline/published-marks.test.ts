import { EditorSelection } from '@codemirror/state';
import MarkdownIt from 'markdown-it';
import { expect, test } from 'vitest';
import { stateOf } from '../testing/written-text.js';
import { hiddenMarksAreNoPlaces } from './hidden-marks.js';
import { marksStayWhole } from './whole-marks.js';

let seed = 1;

/** From 0 to 1, the same in every run. */
function random(): number {
  seed = (seed * 48271) % 2147483647;
  return seed / 2147483647;
}

const pick = <Item>(items: readonly [Item, ...Item[]]): Item =>
  items[Math.floor(random() * items.length)] ?? items[0];

const MARKS = { strong: ['**', '**'], code: ['`', '`'], link: ['[', '](a.md)'] } as const;

/** A letter as it is published, and where it is written. */
interface Letter {
  readonly look: string;
  readonly at: number;
}

/** Words as people write them: plain, marked, and marked within others. */
function randomText(): { readonly text: string; readonly letters: readonly Letter[] } {
  const letters: Letter[] = [];
  let text = '';
  const write = (kinds: readonly string[]) => {
    for (const letter of pick(['a', 'bc', 'def'])) {
      letters.push({ look: [letter, ...kinds].join(' '), at: text.length });
      text += letter;
    }
  };
  const writeMarked = (kind: keyof typeof MARKS, around: readonly string[] = []) => {
    const kinds = [...around, kind].toSorted();
    text += MARKS[kind][0];
    write(kinds);
    if (around.length === 0 && kind !== 'code' && random() < 0.4) {
      text += ' ';
      writeMarked(kind === 'link' ? 'strong' : 'link', kinds);
      text += ' ';
      write(kinds);
    }
    text += MARKS[kind][1];
  };
  for (let count = random() * 4; count > 0; count -= 1) {
    if (random() < 0.4) write([]);
    else writeMarked(pick(['strong', 'code', 'link']));
    text += count > 1 ? ' ' : '';
  }
  return { text, letters };
}

/** The letters of a published text with the marks around them; stars that mean nothing are letters too. */
function published(text: string): readonly string[] {
  const looks: string[] = [];
  const open: string[] = [];
  for (const { children } of new MarkdownIt().parse(text, {})) {
    for (const { type, nesting, content } of children ?? []) {
      if (nesting > 0) open.push(type.replace('_open', ''));
      if (nesting < 0) open.pop();
      const kinds = [...open, ...(type === 'code_inline' ? ['code'] : [])].toSorted();
      for (const letter of content.replaceAll(' ', '')) looks.push([letter, ...kinds].join(' '));
    }
  }
  return looks;
}

/** Beside a letter, a mark around other marks means nothing: that is how Markdown is. */
const MEANINGLESS = /\w\*\*\[|\)\*\*\w/;

test('whatever is selected, what is written over it leaves all others as they were', () => {
  for (let count = 0; count < 500; count += 1) {
    const { text, letters } = randomText();
    const [from = 0, to = 0] = [random(), random()]
      .map((place) => Math.floor(place * (letters.length + 1)))
      .toSorted((a, b) => a - b);
    // A place between two letters is where the one ends, or where the other begins.
    const placeOf = (index: number) =>
      pick([letters[index - 1]?.at ?? -1, (letters[index]?.at ?? text.length) - 1]) + 1;
    const state = stateOf(`|\n${text}`, [hiddenMarksAreNoPlaces, marksStayWhole]);
    const selection = EditorSelection.single(placeOf(from) + 1, placeOf(to) + 1);
    const selected = state.update({ selection, userEvent: 'select.pointer' }).state;
    const insert = selected.selection.main.empty ? '\n' : pick(['', 'X', '\n']);
    const userEvent = insert === '' ? 'delete' : 'input';
    const after = selected
      .update(selected.replaceSelection(insert), { userEvent })
      .state.sliceDoc();
    if (MEANINGLESS.test(after)) continue;
    const message = `${JSON.stringify(insert)} over ${from} to ${to} of ${text}: ${after}`;
    expect(
      published(after).filter((look) => !look.startsWith('X')),
      message,
    ).toEqual(letters.toSpliced(from, to - from).map(({ look }) => look));
  }
});
