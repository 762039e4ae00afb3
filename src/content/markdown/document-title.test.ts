import { expect, test } from 'vitest';
import { extractDocumentTitle, extractFrontmatterScalar, extractTitle } from './document-title.js';

test.each([
  ['---\ntitle: "Release plan"\n---\n# Other', 'Release plan'],
  ['---\ntitle: |\n  text\n---\n# Guide', 'Guide'],
  ['---\nTitle: X\n---\n', ''],
  ['```sh\n# install\n```\n# Guide', 'Guide'],
  ['~~~\n```\n# no\n~~~\n# yes', 'yes'],
  ['## Sub\n#Tag\n  # Indented\n# Title #', 'Title #'],
  ['# [Setup](setup.md) of *core_lib* ![logo](a.png)', 'Setup of corelib logo'],
  ['# [![Build](b.svg)](ci.md) Corvane', 'Build Corvane'],
  ['---\n\n---\ntitle: no\n---\n# yes', 'yes'],
  ['Setext\n===', ''],
  ['\uFEFF# With a mark', 'With a mark'],
  ['\uFEFF---\ntitle: With both\n---\n# Other', 'With both'],
])('%j has the title "%s"', (markdown, title) => {
  expect(extractDocumentTitle(markdown)).toBe(title);
});

test('a document without a title is called by its file', () => {
  expect(extractTitle('text', 'notes/plan.md')).toBe('plan.md');
});

test('a value keeps what stands in it; the first one that is set counts', () => {
  const markdown = "---\nowner:\nowner: 'Ann' # lead\nowner: Bob\n---\n";
  expect(extractFrontmatterScalar(markdown, 'owner')).toBe("'Ann' # lead");
});
