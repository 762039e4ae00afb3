import { expect, test } from 'vitest';
import { idMeantByFragment } from './heading-fragment.js';

const IDS = ['what-s-new', 'setup', 'setup-2', 'step-1', 'c', 'größe'];

test.each([
  ['whats-new', 'what-s-new'],
  ['Setup', 'setup'],
  ['setup-1', 'setup-2'],
  ['step-1', 'step-1'],
  ['-größe-', 'größe'],
  ['gone', ''],
  ['--', ''],
])('"#%s" leads to "%s"', (fragment, id) => {
  expect(idMeantByFragment(fragment, IDS)).toBe(id);
});
