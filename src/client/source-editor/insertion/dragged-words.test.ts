import { expect, test } from 'vitest';
import { stateOf } from '../testing/written-text.js';
import { draggedWordsStandApart } from './dragged-words.js';

test.each([
  ['one |two| three four', 14, 'one three two four'],
  ['one |two| three.', 13, 'one three two.'],
  ['|one| two', 7, 'two one'],
  ['one two |three|.', 4, 'one three two.'],
  ['one |two |three four', 14, 'one three two four'],
  ['|One.| Two. Three.', 10, 'Two. One. Three.'],
  ['walk|ing| on', 10, 'walk oning'],
  ['先|重要|的事', 5, '先的事重要'],
  ['एक |दो| तीन चार', 10, 'एक तीन दो चार'],
])('what is selected in %j, dragged to %i, leads to %j', (text, place, result) => {
  const state = stateOf(text, draggedWordsStandApart);
  const { from, to } = state.selection.main;
  const changes = [
    { from, to },
    { from: place, insert: state.sliceDoc(from, to) },
  ];
  expect(state.update({ changes, userEvent: 'move.drop' }).newDoc.toString()).toBe(result);
});
