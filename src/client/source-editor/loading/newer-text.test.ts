import { ChangeSet, EditorState, Text } from '@codemirror/state';
import { expect, test } from 'vitest';
import { createRandom } from '../../../testing/random.js';
import { changesToNewerText } from './newer-text.js';

test.each([
  ['a|b', 'a|b'],
  ['a\nb|\nc', 'A\nb|\nC'],
  ['a\nb|\nc', 'new\na\nb|\nc\nd\n'],
  ['a\nb\n|c\nd', '|c'],
  ['|a', '|a\nb'],
  ['a|\nb', 'a|'],
  ['a word| here\nb', 'a word| there\nB'],
  ['', 'a\n|'],
  ['a\n|', ''],
  ['one\ntwo\n|', 'two\n|'],
])('from %j to %j the cursor stays where it was', (current, newer) => {
  const [doc, text] = [current.replace('|', ''), newer.replace('|', '')];
  const anchor = Math.max(0, current.indexOf('|'));
  const { state } = EditorState.create({ doc, selection: { anchor } }).update({
    changes: [...changesToNewerText(doc, text)],
  });
  expect(state.doc.toString()).toBe(text);
  if (newer.includes('|') && current !== '') {
    expect(state.selection.main.head).toBe(newer.indexOf('|'));
  }
});

test('any text becomes any other one', () => {
  for (let seed = 1; seed <= 2000; seed += 1) {
    const random = createRandom(seed);
    const [current = '', newer = ''] = [0, 1].map(() =>
      Array.from({ length: random.below(12) }, () => random.pick(['one', 'two', ' ', '\n'])).join(
        '',
      ),
    );
    const changes = ChangeSet.of([...changesToNewerText(current, newer)], current.length);
    const text = changes.apply(Text.of(current.split('\n'))).toString();
    expect(text, `seed ${seed}`).toBe(newer);
  }
});
