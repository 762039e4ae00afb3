import { expect, test } from 'vitest';
import { tellFileFailure } from './file-failures.js';

const failed = (stderr: string) => ({ externalCommand: 'git', message: 'Command failed', stderr });
const lock =
  "fatal: Unable to create '/notes/.git/HEAD.lock': File exists.\n\nAnother git process…";

test.each([
  [{ code: 'ENOENT' }, 404, 'This file or folder does not exist.'],
  [{ code: 'EROFS' }, 500, 'Nothing can be written here: the disk or folder is read-only.'],
  [{ code: 'EBUSY' }, 500, expect.stringContaining('Another program holds this file')],
  [failed(lock), 500, expect.stringContaining('delete /notes/.git/HEAD.lock.')],
  [failed('fatal: bad object\nhint: …'), 500, 'Git refused it: fatal: bad object'],
])('a failure is told in a sentence: %j', (details, statusCode, message) => {
  const error = Object.assign(new Error('as the system says it'), details);
  expect(tellFileFailure(error, 'en')).toMatchObject({ statusCode, message });
});

test('what nobody has a sentence for stays as it is', () => {
  const error = new Error('EMFILE');
  expect(tellFileFailure(error, 'en')).toBe(error);
});
