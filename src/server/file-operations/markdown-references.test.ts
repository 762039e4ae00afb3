import { expect, test } from 'vitest';
import { createRandom } from '../../testing/random.js';
import { rewriteMarkdownRepositoryReferences } from './markdown-references.js';

function rename(sourcePath: string, source: string, targetPath: string, replacementPath: string) {
  const options = { source, sourcePath, targetPath, replacementPath };
  return rewriteMarkdownRepositoryReferences(options).rewrittenSource;
}

test.each([
  ['[a](docs/a.md#intro)', '[a](docs/b.md#intro)'],
  ['[a](./docs/a.md "title")', '[a](./docs/b.md "title")'],
  ['[a](</docs/a.md>)', '[a](</docs/b.md>)'],
  ['[a](docs/../docs//a.md?x#y)', '[a](docs/b.md?x#y)'],
  ['![a](docs/%61.md)', '![a](docs/b.md)'],
  ['[the [first] plan](docs/a.md)', '[the [first] plan](docs/b.md)'],
  ['[x][a](docs/a.md), [[1]](docs/a.md)', '[x][a](docs/b.md), [[1]](docs/b.md)'],
  ['<div>\n<a href="docs/a.md">', '<div>\n<a href="docs/b.md">'],
  ["text <A HREF = 'docs/a.md'>", "text <A HREF = 'docs/b.md'>"],
  ['<Card\n  data-src="docs/a.md"\n/>', '<Card\n  data-src="docs/b.md"\n/>'],
  ['<details>\nSee [a](docs/a.md).\n</details>', '<details>\nSee [a](docs/b.md).\n</details>'],
  ['[docs/a.md]: docs/a.md', '[docs/a.md]: docs/b.md'],
  ['\r\ntext\r\n[x]: <docs/a.md>\r\n', '\r\ntext\r\n[x]: <docs/b.md>\r\n'],
  ['| a |\n| - |\n| [a](docs/a.md) |', '| a |\n| - |\n| [a](docs/b.md) |'],
])('%j becomes %j', (source, renamed) => {
  expect(rename('README.md', source, 'docs/a.md', 'docs/b.md')).toBe(renamed);
});

test.each(['*_', '[a](a(1).md) ', '<a href="a(1).md">', '\n<a href="a(1).md">'])(
  'an endless run of %j is read, too',
  (piece) => {
    const source = `${piece.repeat(130_000)}\n\n[a](a(1).md)\n\n[a]: a(1).md\n`;
    const renamed = source.replaceAll('a(1).md', 'b.md');
    expect(rename('README.md', source, 'a(1).md', 'b.md')).toBe(renamed);
  },
);

test('endless blanks are read, too', () => {
  const source = `Words${' '.repeat(1_000_000)}[a](a.md)\n`;
  expect(rename('README.md', source, 'a.md', 'b.md')).toBe(source.replace('a.md', 'b.md'));
});

test('the line breaks of a document do not decide which of its links are found', () => {
  const pieces = [
    '[a](a.md) ; ![a](<a.md> ; "title") ; [a]: a.md ; [a]: ; a.md ; <a.md> ; words ; <div>',
    '</div> ; <a href="a.md" ; <img src=\'a.md\'/> ; > ; <!-- ; --> ; <pre> ; ``` ; ~~~ ; `',
    '     ; - ; # ; --- ; \\ ; | a | b | ; | - | - |',
  ].flatMap((line) => line.split(' ; '));
  const random = createRandom(1);
  const piece = () => random.pick(['', ...pieces]) + random.pick(['', ' ', '\n', '\n', '\n\n']);
  for (let run = 0; run < 300; run += 1) {
    const source = Array.from({ length: 2 + random.below(12) }, piece).join('');
    const renamed = rename('README.md', source, 'a.md', 'b.md');
    for (const lineBreak of ['\r\n', '\r']) {
      const text = source.replaceAll('\n', lineBreak);
      expect(rename('README.md', text, 'a.md', 'b.md'), JSON.stringify(source)).toBe(
        renamed.replaceAll('\n', lineBreak),
      );
    }
  }
});

test.each([
  '`[a](docs/a.md)`',
  '    [a](docs/a.md)',
  '```\n[a]: docs/a.md\n```',
  '<Tab>\n```\n\n[a](docs/a.md)\n```\n</Tab>',
  '<a href=docs/a.md>',
  '<img srcset="docs/a.md">',
  'docs/a.md',
  '[a](docs/A.md)',
  '[a](docs/a.md/)',
  '[a](https://docs/a.md)',
  '[a](//docs/a.md)',
  '[a](../docs/a.md)',
  '[a](docs/a.md%)',
  '[a](#docs/a.md)',
])('%j does not lead to the file', (source) => {
  expect(rename('README.md', source, 'docs/a.md', 'docs/b.md')).toBe(source);
});

test.each([
  ['docs/x.md', '![x](./img/p.png)', '![x](./img/q%20p.png)', 'q p.png'],
  ['notes/x.md', '![x](../docs/img/p.png)', '![x](../docs/img/%E5%9B%BE.png)', '图.png'],
  ['docs/img/x.md', '![x](p.png)', '![x](%231%20%281%29.png)', '#1 (1).png'],
  ['docs/img/x.md', "<img src='p.png'>", "<img src='it%27s.png'>", "it's.png"],
  ['docs/img/x.md', '![x](p.png)', "![x](it's.png)", "it's.png"],
])('in %s %j becomes %j', (sourcePath, source, renamed, name) => {
  expect(rename(sourcePath, source, 'docs/img/p.png', `docs/img/${name}`)).toBe(renamed);
  // The new name is found as well, so that the file can be renamed again.
  expect(rename(sourcePath, renamed, `docs/img/${name}`, 'docs/img/p.png')).toBe(source);
});

test('a picture is found by the address that the image tools write', () => {
  const source = '<img src="Q&amp;A&#39;s.png#&quot;x&quot;" alt="">';
  const renamed = '<img src="b.png#&quot;x&quot;" alt="">';
  expect(rename('x.md', source, "Q&A's.png", 'b.png')).toBe(renamed);
});

test('each reference counts once, and counting changes nothing', () => {
  const source = '\uFEFF[a](a.md) [b][a]\n\n[a]: a.md\n[b]: <a.md>\n';
  const options = { source, sourcePath: 'x.md', targetPath: 'a.md' };
  const { referenceCount, rewrittenSource, replacements } =
    rewriteMarkdownRepositoryReferences(options);
  expect([referenceCount, rewrittenSource]).toEqual([3, source]);
  expect(replacements.map(({ from, to }) => source.slice(from, to))).toEqual(Array(3).fill('a.md'));
});
