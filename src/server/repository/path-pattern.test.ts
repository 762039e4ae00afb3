import { expect, test } from 'vitest';
import { matchesPathPattern } from './path-pattern.js';

test.each([
  ['docs/**/*.md', ['docs/a.md', 'docs/x/y/a.md'], ['docs-old/a.md', 'docs/a.mdx']],
  ['*.md', ['a.md'], ['x/a.md', 'a.MD']],
  ['**/*.md', ['a.md', 'x/a.md'], ['a.txt']],
  ['docs/**', ['docs/a.md', 'docs/x/a.md'], ['docs']],
  ['a**/b', ['ab', 'ax/b', 'ax/y/b'], ['a/b', 'ax//b']],
  ['a*b**c', ['abc', 'axbx/c'], ['a/bc', 'abcd']],
  [`${'*a'.repeat(40)}b`, [], ['a'.repeat(200)]],
  ['notes/a+b?.md', ['notes/a+b?.md'], ['notes/aab.md', 'notes/a+bc.md']],
])('%s', (pattern, matching, others) => {
  expect([...matching, ...others].filter((path) => matchesPathPattern(path, pattern))).toEqual(
    matching,
  );
});
