import { EditorState, Transaction } from '@codemirror/state';
import { expect, test } from 'vitest';
import { createRandom } from '../../testing/random.js';
import { changesToNewerText } from './loading/newer-text.js';
import { minimalDocumentChange, type TextReplacement } from './text-changes.js';
import { redo, undo, undoHistory } from './undo-history.js';

/** By hand: `SEED=7 CASES=5000 npx vitest run undo-history`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const CASES = Number(process.env['CASES'] ?? 300);

function editText(doc: string) {
  let state = EditorState.create({ doc, extensions: undoHistory });
  const dispatch = (transaction: Transaction) => {
    state = transaction.state;
  };
  const text = () => state.doc.toString();
  return {
    text,
    write(change: TextReplacement, userEvent = 'input', time = 0) {
      const annotations = Transaction.time.of(time);
      dispatch(state.update({ changes: change, userEvent, annotations }));
    },
    others(newer: string) {
      const changes = [...changesToNewerText(text(), newer)];
      dispatch(state.update({ changes, annotations: Transaction.addToHistory.of(false) }));
    },
    undo: () => undo({ state, dispatch }),
    redo: () => redo({ state, dispatch }),
  };
}

// "/" is a new line, and what stands between two "^" makes room for the own words.
test.each([
  ['- 1^^ / - 2', ' / - own', '- 1 / - theirs / - own / - 2', '- 1 / - theirs / - 2'],
  ['- 1^^ / - 2', ' / - own', '- 1 / - 2', '- 1 / - 2'],
  ['- 1^^ / - 2', ' / - 1 and a half', '- 1 / - 1.5 / - 2', '- 1 / - 1.5 / - 2'],
  ['a^ / b / c^ / d', '', 'a / theirs / d', 'a / theirs / b / c / d'],
  ['a^^ / d', ' / b / c', 'a / b / theirs / d', 'a / theirs / d'],
  ['a^^ / d', ' b ', 'a b / d', 'a / d'],
  ['a^^ /  / d', ' /  / ', 'A /  / d', 'A /  / d'],
])('in %j, with %j written there and others making it %j, undo leads to %j', (...row) => {
  const [begin = '', insert = '', others = '', after] = row.map((text) =>
    text.replaceAll(' / ', '\n'),
  );
  const editor = editText(begin.replaceAll('^', ''));
  editor.write({ from: begin.indexOf('^'), to: begin.lastIndexOf('^') - 1, insert });
  editor.others(others);
  editor.undo();
  expect(editor.text()).toBe(after);
  editor.redo();
  expect(editor.text()).toBe(others);
});

test('letters are one step until their writer pauses or others write', () => {
  const editor = editText('-');
  const type = (letters: string, time: number) => {
    for (const insert of letters) {
      const from = editor.text().split('\n')[0]?.length ?? 0;
      editor.write({ from, to: from, insert }, 'input.type', time);
    }
  };
  type('ab', 1000);
  type('cd', 2000);
  editor.others('-abcd\ntheirs');
  type('ef', 2100);
  const texts = ['-abcd\ntheirs', '-ab\ntheirs', '-\ntheirs'];
  expect(texts.map(() => editor.undo() && editor.text())).toEqual(texts);
});

test('a way back takes all own words and none of the others, and leads forth again', () => {
  for (let seed = FIRST_SEED; seed < FIRST_SEED + CASES; seed += 1) {
    const random = createRandom(seed);
    const begin = Array.from({ length: 3 + random.below(6) }, (_, line) =>
      random.chance(0.25) ? '' : `old${line}`,
    );
    const editor = editText(begin.join('\n'));
    const story = [`SEED=${seed}`, ...begin];

    const changedBy = (writer: 'own' | 'theirs') => {
      const text = editor.text().split('\n');
      const line = random.below(text.length);
      const word = `${writer}${story.length}`;
      const rest = text.slice(line, line + 2);
      // Who takes back that they deleted lines of others brings those back.
      const isFree = writer === 'theirs' || !rest.join('').includes('theirs');
      const kind = random.below(isFree && text.length > 2 ? 4 : 2);
      if (kind === 0) text.splice(line, 0, word);
      else if (kind === 1) text.push(word);
      else if (kind === 2) text[line] = `${rest[0]} ${word}`.trim();
      else text.splice(line, 1 + random.below(2));
      return text.join('\n');
    };
    const steps = {
      own: () => editor.write(minimalDocumentChange(editor.text(), changedBy('own'))),
      others: () => editor.others(changedBy('theirs')),
      undo: () => editor.undo(),
      redo: () => editor.redo(),
    };
    const go = (name: keyof typeof steps) => {
      const isDone = steps[name]();
      story.push(`${name}: ${JSON.stringify(editor.text())}`);
      return isDone;
    };
    for (let step = 0; step < 10; step += 1) {
      go(random.pick(['own', 'own', 'own', 'others', 'others', 'undo', 'redo']));
    }

    const last = editor.text();
    let count = 0;
    while (go('undo')) count += 1;
    const rest = editor.text().split('\n').filter(Boolean);
    const isTheirs = (line: string) => line.includes('theirs');
    const old = rest.filter((line) => !isTheirs(line));
    expect(rest.filter(isTheirs), story.join('\n')).toEqual(last.split('\n').filter(isTheirs));
    expect(old, story.join('\n')).toEqual(begin.filter((line) => old.includes(line)));
    for (; count > 0; count -= 1) go('redo');
    expect(editor.text(), story.join('\n')).toBe(last);
  }
});
