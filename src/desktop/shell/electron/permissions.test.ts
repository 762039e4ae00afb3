import { expect, test } from 'vitest';
import { limitPermissions } from './permissions.js';

test.each([
  ['clipboard-sanitized-write', true],
  ['fullscreen', true],
  ['openExternal', false],
  ['media', false],
  ['clipboard-read', false],
  ['unknown', false],
])('a page that asks for "%s" gets it: %s', (permission, isGranted) => {
  const answers: boolean[] = [];
  limitPermissions({
    setPermissionCheckHandler: (decide) => void answers.push(decide(null, permission)),
    setPermissionRequestHandler: (decide) =>
      decide(null, permission, (isAllowed) => void answers.push(isAllowed)),
  });
  expect(answers).toEqual([isGranted, isGranted]);
});
