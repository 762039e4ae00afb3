import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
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
