import { expect, test } from 'vitest';
import {
  appVersionCore,
  compareAppVersions,
  compareSemanticVersions,
  validSemanticVersion,
} from './versions.js';

test.each([
  ['v3.0.10', '3.0.9', 1],
  ['3.0', '3.0.0', 0],
  ['3.0.1-beta.2', '3.0.1', 0],
  ['3.0.1+7', 'V3.0.1', 0],
  [undefined, '0.0.1', -1],
  ['', '0', 0],
  ['3.x.1', '3.0.2', -1],
])('updates compare %s with %s by numbers alone', (left, right, order) => {
  expect(compareAppVersions(left, right)).toBe(order);
});

test('a version core names the feed of the running version', () => {
  expect(appVersionCore(' v3.0.1-beta.2+exp.7 ')).toBe('3.0.1');
});

test('usage reports count suffixes', () => {
  const ascending = [
    '1.0.0-1',
    '1.0.0-2',
    '1.0.0-10',
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-alpha.beta',
    '1.0.0-beta',
    '1.0.0',
    '1.0.1-rc',
    '1.2.0',
    '99999999999999999998.0.0',
    '99999999999999999999.0.0',
  ];
  const shuffled = [...ascending].sort();
  expect(shuffled.sort(compareSemanticVersions)).toEqual(ascending);
  expect(compareSemanticVersions('1.2.0+a', '1.2.0+b')).toBe(0);
  expect(() => compareSemanticVersions('1.2', '1.2.0')).toThrow(
    'Semantic version comparison requires valid versions.',
  );
});

test.each([
  ['3.0.1-rc.1+build.007', true],
  ['3.0.1-0a', true],
  ['3.0.01', false],
  ['3.0.1-01', false],
  ['v3.0.1', false],
  [' 3.0.1', false],
  ['3.0.1\n', false],
  [`3.0.1-${'a'.repeat(34)}`, true],
  [`3.0.1-${'a'.repeat(35)}`, false],
  [3, false],
])('%j is a valid version: %s', (version, isValid) => {
  expect(validSemanticVersion(version)).toBe(isValid);
});
