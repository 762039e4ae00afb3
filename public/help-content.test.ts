import { expect, test } from 'vitest';
import {
  FILE_TYPE_HELP_ROWS,
  corvaneHelpPlainText,
  getCorvaneHelpSections,
  getFileTypeHelpRows,
} from './help-content.js';

test.each(['en', 'zh-CN'])('every help text exists in %s', (locale) => {
  const texts = [
    ...getCorvaneHelpSections(locale).flatMap(({ title, body }) => [title, ...body]),
    ...getFileTypeHelpRows(locale).flatMap((row) => Object.values(row)),
  ];
  expect(texts.filter((text: string) => text.startsWith('help.'))).toEqual([]);
});

test('callers that choose no language get the Chinese file types and plain text', () => {
  expect(FILE_TYPE_HELP_ROWS[0]?.visibility).toBe('默认显示');
  expect(corvaneHelpPlainText().split('\n')[0]).toBe('Corvane 帮助');
});

test('the plain text ends with the file types in columns', () => {
  const lines = corvaneHelpPlainText('en').split('\n');
  expect(lines.slice(0, 3)).toEqual(['Corvane Help', '', 'Repository files']);
  expect(lines.slice(-12, -8)).toEqual([
    'File type support',
    'File type                     Content mode  Open method',
    '.md .mdx                      Shown by default  Markdown / MDX preview and editing',
    '.avif .bmp .png .jpg .jpeg .gif .webp .svg  Shown by default  Image preview',
  ]);
});
