import { describe, expect, test } from 'vitest';
import {
  corvaneHttpsOpenUrl,
  corvaneShareUrl,
  normalizeCorvaneLinkTarget,
  normalizeGitRevision,
} from './hosted-links.js';

const repository = 'owner/repo';
const worktree = '0123456789abcdef';
const rev = 'a1'.repeat(20);

describe('a link target', () => {
  test.each([
    [
      { repository: ' Owner/Repo.GIT ', file: 'docs/../README.md' },
      { repository, file: 'README.md' },
    ],
    [
      { repository, file: ' Archive\\NOTES.MDX ' },
      { repository, file: ' Archive/NOTES.MDX' },
    ],
    [
      { repository, worktree: ' 0123456789ABCDEF ' },
      { repository, file: '', worktree },
    ],
    [
      { repoRoot: ' /src/repo ', repository, file: 'a.md' },
      { repoRoot: '/src/repo', file: 'a.md' },
    ],
    [
      { repoRoot: 'C:\\repo', platform: 'win32' },
      { repoRoot: 'C:\\repo', file: '' },
    ],
  ])('%j is %j', (parts, target) => {
    expect(normalizeCorvaneLinkTarget(parts)).toEqual(target);
  });

  test.each([
    ['without a repository', {}],
    ['with a repository of three parts', { repository: 'a/b/c' }],
    ['with a relative root', { repoRoot: 'src/repo' }],
    ['with a Windows root elsewhere', { repoRoot: 'C:\\repo', platform: 'linux' }],
    ['with NUL in the root', { repoRoot: '/repo\0' }],
    ['with a short worktree id', { repository, worktree: worktree.slice(1) }],
    ['with a worktree beside a local root', { repoRoot: '/repo', worktree }],
    ['above the repository', { repository, file: 'docs/../../x.md' }],
    ['at an absolute path', { repository, file: '/abs.md' }],
    ['at an absolute Windows path', { repository, file: 'C:\\x.md' }],
    ['with NUL in the file', { repository, file: 'a\0.md' }],
    ['at another kind of file', { repository, file: 'docs/a.txt' }],
  ])('%s is none', (_case, parts) => {
    expect(normalizeCorvaneLinkTarget(parts)).toBeNull();
  });
});

test('a revision is a full commit id', () => {
  expect(normalizeGitRevision(` ${rev.toUpperCase()}\n`)).toBe(rev);
  expect(normalizeGitRevision('b'.repeat(64))).toBe('b'.repeat(64));
  expect(normalizeGitRevision(`${rev}0`)).toBe('');
  expect(normalizeGitRevision(null)).toBe('');
});

test('an open link names the repository and, when given, document and worktree', () => {
  expect(corvaneHttpsOpenUrl({ repository })).toMatch(/^https:\/\/[^/]+\/open\?repo=owner%2Frepo$/);
  expect(new URL(corvaneHttpsOpenUrl({ repository, file: 'a.md', worktree })).search).toBe(
    `?repo=owner%2Frepo&path=a.md&worktree=${worktree}`,
  );
  expect(() => corvaneHttpsOpenUrl({ repository: 'owner' })).toThrow(
    'Corvane HTTPS links require a GitHub repository identity.',
  );
});

describe('a share link', () => {
  const title = (text: string): string | null =>
    new URL(corvaneShareUrl({ repository, file: 'a.md', rev, title: text })).searchParams.get(
      'title',
    );

  test('names one document at one commit', () => {
    expect(corvaneShareUrl({ repository, file: 'docs/a b.md', rev })).toMatch(
      new RegExp(`^https://[^/]+/share\\?v=1&repo=owner%2Frepo&path=docs%2Fa\\+b\\.md&rev=${rev}$`),
    );
  });

  test.each([
    ['without a document', { repository, file: '', rev }],
    ['without a full revision', { repository, file: 'a.md', rev: 'a1b2c3' }],
  ])('cannot be made %s', (_case, target) => {
    expect(() => corvaneShareUrl(target)).toThrow(
      'Corvane share links require a repository, document, and full revision.',
    );
  });

  test('carries a title of one line and at most 100 characters', () => {
    expect(title(' Release\n\tplan ')).toBe('Release plan');
    expect(title(' \n')).toBeNull();
    expect(title('x'.repeat(100))).toBe('x'.repeat(100));
    expect(title('x'.repeat(150))).toBe(`${'x'.repeat(99)}…`);
    expect(title(`${'x'.repeat(98)}😀 and more`)).toBe(`${'x'.repeat(98)}…`);
  });
});
