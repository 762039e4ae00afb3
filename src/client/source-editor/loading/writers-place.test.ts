import { expect, test } from 'vitest';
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
  ['- two and a half|\n- c', '- 2.5\n- c', '- 2.5|\n- c'],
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
