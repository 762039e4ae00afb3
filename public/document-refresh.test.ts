import { expect, test } from 'vitest';
import { shouldReplaceDocumentHtml } from './document-refresh.js';

test('a document is drawn again when it or its datasets changed', () => {
  const shown = { path: 'a.md', kind: 'markdown', sourceHash: '1', dependencyHash: '' } as const;
  expect(shouldReplaceDocumentHtml(shown, { ...shown })).toBe(false);
  expect(shouldReplaceDocumentHtml(shown, { ...shown, dependencyHash: '2' })).toBe(true);
  expect(shouldReplaceDocumentHtml(shown, { ...shown, html: '<p>a</p>' })).toBe(true);
  expect(shouldReplaceDocumentHtml(null, shown)).toBe(true);
});
