import { expect, test } from 'vitest';
import { localizedServerMessage } from './server-messages.js';

test.each([
  ['["fr", "documentRenameConflict"]', 'Target document already exists: '],
  ['["zh-CN", "nothing"]', 'nothing'],
])('the text of %s reads %j', (request, text) => {
  const wanted: Parameters<typeof localizedServerMessage> = JSON.parse(request);
  expect(localizedServerMessage(...wanted)).toBe(text);
});
