import { expect, test } from 'vitest';
import { commitMessageForContext } from './git-commit-message.js';

const files = ['a.md', 'b/c.md'];
const list = 'Files:\n- a.md\n- b/c.md';
const long = 'x'.repeat(71);

test.each([
  ['', 'Sync Corvane files', list],
  [' New plan ', 'New plan', list],
  ['Plan\r\n\r\n why\r\nnot \n', 'Plan', `why\nnot\n\n${list}`],
  [`${long}yz\nrest`, `${long}y`, `${long}yz\n\nrest\n\n${list}`],
  [`${long}🎉`, long, `${long}🎉\n\n${list}`],
])('the note %j', (note, subject, body) => {
  expect(commitMessageForContext({ files, note })).toEqual({ subject, body });
});
