import { existsSync, readdirSync, readFileSync } from 'node:fs';
import MarkdownIt from 'markdown-it';
import { expect, test } from 'vitest';
import { lateInlineText, writeBlocks } from './block-writer.js';

const write = (source: string) => writeBlocks(new MarkdownIt().use(lateInlineText), source);
const writeAsParser = (source: string) => new MarkdownIt().render(source);

test.each([
  'a \nb  \nc\n   d\\\ne',
  '\\*a\\* &amp; &copy; ![x \\* &lt;](y.png) "\'<',
  '[a][b] ![c][b]\n\n[b]: d.md "e"',
  '* a*b _ ~~c ~~ `d [e](f',
])('the text of blocks is what the parser makes of it: %j', (source) => {
  expect(write(source)).toBe(writeAsParser(source));
});

test('so it is in the documents of the installed packages', () => {
  const documents = readdirSync('node_modules')
    .map((name) => `node_modules/${name}/README.md`)
    .filter((file) => existsSync(file))
    .map((file) => readFileSync(file, 'utf8'));
  expect(documents.length).toBeGreaterThan(20);
  for (const source of documents) expect(write(source)).toBe(writeAsParser(source));
});
