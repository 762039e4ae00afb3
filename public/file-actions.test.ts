import { expect, test } from 'vitest';
import { githubFileUrl } from './file-actions.js';

test('a file has an address only where the repository has one', () => {
  expect(githubFileUrl('https://github.com/o/r/blob/main', 'docs/50% #1?.md')).toBe(
    'https://github.com/o/r/blob/main/docs/50%25%20%231%3F.md',
  );
  expect(githubFileUrl(null, 'docs/a.md')).toBe('');
});
