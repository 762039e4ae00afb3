import { expect, test } from 'vitest';
import { treeFileCapability } from './file-capability.js';
import { createTranslator } from './i18n.js';
import { WORKBENCH_MESSAGES } from './workbench-locales.js';

test.each([
  ['markdown', false, 'Editable document', ''],
  ['csv', false, 'Read-only preview', ''],
  ['symlink', false, 'Preview is not supported', 'Unsupported'],
  ['unknown', false, 'Preview support is checked when opened', 'Check'],
  ['placeholder', false, 'Empty-folder placeholder', ''],
  ['markdown', true, 'Not present in this worktree', 'Missing'],
])('a file of the kind %s (missing: %s) is labelled %j', (kind, missing, label, badge) => {
  const translate = createTranslator(WORKBENCH_MESSAGES);
  expect(treeFileCapability(kind, { missing, translate })).toMatchObject({ label, badge });
});
