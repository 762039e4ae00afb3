import { expect, test } from 'vitest';
import { createRandom, type Random } from '../../../testing/random.js';
import { placeInNewerText } from './writers-place.js';

test.each([
  ['Hello |', 'Hello', 'Hello |'],
  ['Hello |\n\nNext', 'Hello\n\nNext', 'Hello |\n\nNext'],
  ['Hello |\nNext', 'Hello\nagent\nNext', 'Hello |\nagent\nNext'],
  ['one two three |\nfour', 'one two\nthree four', 'one two\nthree | four'],
  ['one two| three\nfour', 'one\ntwo three\nfour', 'one\ntwo| three\nfour'],
  ['- one\n- |\n', '- one\n-\n', '- one\n- |\n'],
  ['One.\n\n|', 'One.\n', 'One.\n\n|'],
  ['One.\n\n|\n\nTwo.', 'One.\n\nTwo.', 'One.\n\n|\n\nTwo.'],
  ['One.\n\n|\nTwo.', 'One.\n\nTwo.', 'One.\n\n|\nTwo.'],
  ['One.\n|', 'One.\nlog\n', 'One.\nlog\n|'],
  ['One.\n|', 'One.\nlog', 'One.\nlog\n|'],
  ['One.\n\n|', 'One.\n\nTwo.\n', 'One.\n\nTwo.\n\n|'],
  ['- alpha|\n- beta\n- gamma', '- beta\n- gamma\n- alpha', '- beta\n- gamma\n- alpha|'],
  ['- [ ] buy milk|\n- b', '- b\n- [x] buy milk', '- b\n- [x] buy milk|'],
  ['- alpha\n- beta|\n- gamma', '- alpha\n- gamma', '- alpha\n- |\n- gamma'],
  ['- alpha\n- beta|\n\nText', '- alpha\n\nText', '- alpha\n- |\n\nText'],
  ['alpha|\nbeta', 'beta', '|\nbeta'],
  ['One.\n\nTwo.|\n\nThree.', 'One.\n\nThree.', 'One.\n\n|\n\nThree.'],
  ['One.\n\nTwo.|\n', 'One.\n', 'One.\n\n|'],
  ['- two and a half|\n- c', '- 2.5\n- c', '- 2.5\n- |\n- c'],
  ['Helo| wrld', 'Hello world', 'Hello| world'],
  ['- Helo|', '- Hello', '- Hello|'],
  ['- a\n- |\n- c', '- a\n- agent\n- c', '- a\n- agent\n- |\n- c'],
  ['a\nb mi|ne\nc', 'new\na\nb mine\nc', 'new\na\nb mi|ne\nc'],
  ['a\n|b', 'a\nnew\nb', 'a\nnew\n|b'],
  ['a\n|\nb', 'a\n\nnew\n\nb', 'a\n|\nnew\n\nb'],
])('from %j to %j the next letter goes to %j', (own, newer, shown) => {
  const cursor = own.indexOf('|');
  const place = placeInNewerText({ text: own.replace('|', ''), cursor }, newer);
  expect(`${place.text.slice(0, place.cursor)}|${place.text.slice(place.cursor)}`).toBe(shown);
});

test('the place of a writer holds while a formatter changes all lines', () => {
  const text = Array.from({ length: 2000 }, (_, index) => `* item ${index}`).join('\n');
  const cursor = text.indexOf('item 999') + 6;
  const newer = `# List\n\n${text.replaceAll('*', '-')}`;
  const place = placeInNewerText({ text, cursor }, newer);
  expect(place).toEqual({ text: newer, cursor: newer.indexOf('item 999') + 6 });
});

/** What programs do to a text: they tidy it up, and write, delete, move and correct lines. */
function changedByOthers(text: string, word: string, random: Random): string {
  const lines = text.split('\n');
  const line = random.below(lines.length);
  const old = lines[line] ?? '';
  switch (random.below(6)) {
    case 0:
      return text.replace(/[ \t]+$/gm, '');
    case 1:
      return text.replace(/\n{3,}/g, '\n\n').replace(/\n*$/, '\n');
    case 2:
      return lines.toSpliced(line, 0, `${word} wrote ${word}`).join('\n');
    case 3:
      return lines.toSpliced(line, 1).join('\n');
    case 4:
      return lines.toSpliced(line, 1).toSpliced(random.below(lines.length), 0, old).join('\n');
    default:
      return lines.with(line, old && `${old} ${word}`).join('\n');
  }
}

test('whatever others do, the next word stands by itself, and in no line of theirs', () => {
  const firstSeed = Number(process.env['SEED'] ?? 1);
  for (let seed = firstSeed; seed < firstSeed + Number(process.env['CASES'] ?? 300); seed += 1) {
    const random = createRandom(seed);
    const lines = Array.from({ length: 1 + random.below(8) }, (_, index) =>
      random.chance(0.3) ? '' : `line${index} has${index} some${index} words${index}`,
    );
    const line = random.below(lines.length);
    const own = lines[line] ?? '';
    const above = lines.slice(0, line + 1).join('\n') + random.pick([' ', '\n', '\n\n']);
    const text = [above, ...lines.slice(line + 1)].join('\n');
    let newer = text;
    for (const word of ['agent', 'program', 'script'].slice(random.below(3))) {
      newer = changedByOthers(newer, word, random);
    }

    const place = placeInNewerText({ text, cursor: above.length }, newer);
    const written = `${place.text.slice(0, place.cursor)}mine${place.text.slice(place.cursor)}`;
    const wordsOf = (each: string): readonly string[] => each.match(/\S+/g) ?? [];
    expect(wordsOf(written).filter((word) => word !== 'mine')).toEqual(wordsOf(newer));
    const neighbours = wordsOf(written.split('\n').find((each) => each.includes('mine')) ?? '');
    const isOwnLine = above.endsWith(' ') && neighbours.some((word) => wordsOf(own).includes(word));
    expect(isOwnLine || neighbours.join(' ') === 'mine', `seed ${seed}: ${written}`).toBe(true);
  }
});
