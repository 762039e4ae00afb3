import { describe, expect, test } from 'vitest';
import {
  corvaneDeepLinkUrl,
  corvaneSharedDeepLinkUrl,
  desktopRequestNeedsNavigation,
  desktopSecondInstanceAction,
  parseCorvaneDeepLink,
  parseDesktopArgs,
} from './deep-links.js';

const HANDOFF = 'handoff_0123456789-ABC';
const WORKTREE = '0123456789abcdef';
const REV = 'a'.repeat(40);

describe('a deep link', () => {
  test.each([
    ['corvane://open?repo=/notes&path=docs/../a.md', { repoRoot: '/notes', file: 'a.md' }],
    ['corvane://open?repo=//home/ann/notes', { repoRoot: '//home/ann/notes', file: '' }],
    [
      'TESSEN://open/?repo=Owner/Name.GIT&path=docs%5Cguide.MD&other=1',
      { repository: 'owner/name', file: 'docs/guide.MD' },
    ],
    [
      `pallisk://open-worktree?repo=owner/name&worktree=${WORKTREE.toUpperCase()}`,
      { repository: 'owner/name', file: '', worktree: WORKTREE },
    ],
    [`corvane://open?handoff=${HANDOFF}`, { repoRoot: '', file: '', handoff: HANDOFF }],
    [
      `corvane://open-shared?v=1&repo=owner/name&path=a.md&rev=${REV}&handoff=${HANDOFF}`,
      { share: true, repository: 'owner/name', file: 'a.md', rev: REV, handoff: HANDOFF },
    ],
  ])('%s', (link, request) => {
    expect(parseCorvaneDeepLink(link, { platform: 'linux' })).toEqual(request);
  });

  test.each([
    'no link',
    'https://open?repo=owner/name',
    'corvane://switch-repository?id=1',
    'corvane://open',
    'corvane://open?handoff=short',
    `corvane://open?repo=notes&handoff=${HANDOFF}`,
    `corvane://open-worktree?handoff=${HANDOFF}`,
    'corvane://open?repo=owner/name&path=../x.md',
    'corvane://open?repo=owner/name&path=/x.md',
    'corvane://open?repo=owner/name&path=notes.txt',
    `corvane://open?repo=owner/name&worktree=${WORKTREE}`,
    'corvane://open-worktree?repo=owner/name',
    `corvane://open-worktree?repo=/notes&worktree=${WORKTREE}`,
    `corvane://open-shared?v=1&repo=owner/name&path=a.md&rev=${REV}&title=A`,
    `corvane://open-shared?v=1&repo=owner/name&path=a.md&rev=${REV}&rev=${REV}`,
    `corvane://open-shared?v=2&repo=owner/name&path=a.md&rev=${REV}`,
    `corvane://open-shared?v=1&repo=owner/name&path=a.md&rev=${REV.slice(1)}`,
    `corvane://open-shared?v=1&repo=owner/name&path=&rev=${REV}`,
    `corvane://open-shared?v=1&repo=/notes&path=a.md&rev=${REV}`,
  ])('that is none: %s', (link) => {
    expect(parseCorvaneDeepLink(link, { platform: 'linux' })).toBeNull();
  });

  test.each([
    ['C:\\notes', true],
    ['\\\\host\\share', false],
    ['//host/share', false],
    [' /\\host\\share', false],
  ])('from Windows may name %s: %s', (repo, isAllowed) => {
    const link = `corvane://open?repo=${encodeURIComponent(repo)}`;
    expect(parseCorvaneDeepLink(link, { platform: 'win32' }) !== null).toBe(isAllowed);
  });

  test('is built as it is read', () => {
    const parts = { repository: 'Owner/Name', file: 'a b.md', worktree: WORKTREE };
    const link = corvaneDeepLinkUrl({ ...parts, handoff: HANDOFF });
    expect(link).toBe(
      `corvane://open-worktree?repo=owner%2Fname&path=a+b.md&worktree=${WORKTREE}&handoff=${HANDOFF}`,
    );
    expect(parseCorvaneDeepLink(link)).toEqual({
      ...parts,
      repository: 'owner/name',
      handoff: HANDOFF,
    });
    expect(corvaneDeepLinkUrl({ repoRoot: '/notes', platform: 'linux' })).toBe(
      'corvane://open?repo=%2Fnotes',
    );
    expect(corvaneSharedDeepLinkUrl({ repository: 'owner/name', file: 'a.md', rev: REV })).toBe(
      `corvane://open-shared?v=1&repo=owner%2Fname&path=a.md&rev=${REV}`,
    );
  });

  test('is not built from what could not be read', () => {
    expect(() => corvaneDeepLinkUrl({ repository: 'owner/name', file: 'a.txt' })).toThrow(
      'Corvane deep links require a repository and a safe Markdown document path.',
    );
    expect(() => corvaneDeepLinkUrl({ repository: 'owner/name', handoff: 'short' })).toThrow(
      'Corvane handoff ids must be safe one-time identifiers.',
    );
  });
});

test.each([
  [[], '', ''],
  [['main.js', '--repo', '/a', '--file=b.md'], '/a', 'b.md'],
  [['--repo', '--file', 'a.md'], '', 'a.md'],
  [['--repo=/a', '--repo='], '', ''],
  [['--repo=--file', '--file'], '', ''],
])('the command line %j', (args, repoRoot, file) => {
  expect(parseDesktopArgs(args)).toEqual({ repoRoot, file });
});

test('a deep link wins over all other arguments', () => {
  expect(parseDesktopArgs(['--repo', '/a', 'corvane://open?repo=owner/name'])).toEqual({
    repository: 'owner/name',
    file: '',
  });
});

test('another start means its own folder', () => {
  const folder = '/home/ann/notes';
  const rootFor = (...args: string[]) => parseDesktopArgs(args, { folder });
  expect(rootFor('--repo', '.')).toMatchObject({ repoRoot: folder });
  expect(rootFor('--repo', '/b')).toMatchObject({ repoRoot: '/b' });
  expect(rootFor('--file', 'a.md')).toMatchObject({ repoRoot: '', file: 'a.md' });
});

test('another start without a wish only brings the app to the front', () => {
  const action = (isDesktopReady: boolean, ...args: string[]) =>
    desktopSecondInstanceAction({ isDesktopReady, request: parseDesktopArgs(args) });
  expect(action(false)).toBe('focus');
  expect(action(true, '--file', 'a.md')).toBe('open');
  expect(action(false, `corvane://open?handoff=${HANDOFF}`)).toBe('queue');
  expect(desktopRequestNeedsNavigation({ repository: 'owner/name', file: '' })).toBe(true);
});
