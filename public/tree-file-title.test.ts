import { expect, test } from 'vitest';
import { treeFileCanShowDocumentTitle, treeFilePresentation } from './tree-file-title.js';

test.each([
  [{ name: 'plan.md', title: ' The plan ' }, 'The plan'],
  [{ name: 'plan.md' }, ''],
  [{ name: 'Plan.MDX', title: 'Plan' }, ''],
  [{ name: 'plan.md', title: 'plan.md' }, ''],
  [{ name: '计划 2.md', title: 'The plan' }, ''],
  [{ name: 'data.json', title: 'The plan', kind: 'json' }, ''],
] as const)('a row for %j shows the title %j', (file, title) => {
  const presentation = treeFilePresentation({ kind: 'markdown', ...file });
  expect(presentation.title).toBe(title);
  expect(presentation.lines.map((line) => line.text)).toEqual(
    title === '' ? [file.name] : [file.name, title],
  );
});

test('titles can be switched off', () => {
  const file = { kind: 'markdown', name: 'plan.md', title: 'The plan' } as const;
  expect(treeFilePresentation(file, { showDocumentTitles: false }).title).toBe('');
});

test('only the file name decides whether a listed file may show its title', () => {
  const canShow = (path: string) => treeFileCanShowDocumentTitle({ kind: 'markdown', path });
  expect(canShow('文档/plan.md')).toBe(true);
  expect(canShow(String.raw`docs\计划.md`)).toBe(false);
});
