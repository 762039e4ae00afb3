import { expect, test } from 'vitest';
import { GitRepositoryNotFoundError } from '../../server/git-errors.js';
import { localizeDesktopHomeError } from './home-error.js';

test('the home page tells a chosen folder from a repository that was known', () => {
  const error = new GitRepositoryNotFoundError('/notes');
  const text = (kind: 'repository-selection' | 'startup-repository') =>
    localizeDesktopHomeError({ kind, path: '/notes', error }).split('\n');
  expect(text('repository-selection')[0]).toBe('Could not open this folder: /notes');
  expect(text('startup-repository')[0]).toBe(
    'The previously opened repository is unavailable: /notes',
  );
  expect(localizeDesktopHomeError(null)).toBe('');
});
