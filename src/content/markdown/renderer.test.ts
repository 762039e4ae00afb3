import { expect, test } from 'vitest';
import { renderMarkdown } from './renderer.js';

/** The gutter of each block: its layout and the texts of its buttons. */
function gutters(html: string): string[] {
  return [...html.matchAll(/class="source-line-gutter"([^>]*)>(.*?)<\/div>/g)].map(
    ([, attributes = '', buttons = '']) => {
      const layout = /layout="(\w+)"/.exec(attributes)?.[1] ?? 'plain';
      const texts = [...buttons.matchAll(/>([^<]+)<\/button>/g)].map(([, text]) => text);
      return `${layout}: ${texts.join(' ')}`;
    },
  );
}

test('lines count from the file’s first line, front matter included', () => {
  const html = renderMarkdown('---\ntitle: A\n---\n# One\n\ntwo\nthree\n');
  expect(gutters(html)).toEqual(['plain: 4', 'plain: 6–7']);
  expect(html).toContain('data-source-start="6" data-source-end="7"');
  expect(html).toContain('data-source-line="6" data-source-end="7" title="Select lines 6-7"');
});

test.each([
  ['only front matter', '---\ntitle: A\n---', ''],
  ['an empty front matter', '---\n\n---\n', ''],
  ['two thematic breaks', '---\n---\n', '<hr>\n<hr>\n'],
  ['three thematic breaks', '---\n---\n---\n', '<hr>\n<hr>\n<hr>\n'],
])('front matter: %s', (_, source, html) => {
  expect(renderMarkdown(source)).toBe(html);
});

test('the gutter speaks the reader’s language', () => {
  const html = renderMarkdown('a\nb', { locale: 'zh-TW' });
  expect(html).toContain('aria-label="源文件行号"');
  expect(html).toContain('title="选择第 1-2 行"');
});

test.each([
  ['one\ntwo', 'data-source-start="1" data-source-end="2">'],
  ['One\n===', 'data-source-start="1" data-source-end="2" data-source-lines="1 2">'],
  [
    '| a |\n| - |\n| 1 |',
    'data-source-start="1" data-source-end="3" data-source-lines="1-2 3" data-source-line-layout="table">',
  ],
  [
    '```\n```',
    'data-source-start="1" data-source-end="2" data-source-lines="" data-source-line-layout="code">',
  ],
])('without buttons a block only says its lines: %j', (source, attributes) => {
  const html = renderMarkdown(source, { withoutLineButtons: true });
  expect(html).toContain(
    `<div class="source-block" ${attributes}<div class="source-block-content">`,
  );
  expect(html).not.toContain('<button');
});

test('headings get unique ids from their plain text', () => {
  const source = [
    'Intro',
    'Intro',
    'Intro 2',
    '**Über** _uns_',
    '!!!',
    'my_file',
    '[A](b.md) ![c](d)',
  ];
  const html = renderMarkdown(source.map((text) => `# ${text}`).join('\n'));
  expect([...html.matchAll(/<h1 id="([^"]*)"/g)].map(([, id]) => id)).toEqual([
    'intro',
    'intro-2',
    'intro-2-2',
    'über-uns',
    'section',
    'myfile',
    'a-c',
  ]);
});

test('a list is one block with a button for each item, at every depth', () => {
  const html = renderMarkdown('- a\n- b\n  - c\n\n    more\n- d\n\n> - quoted\n');
  expect(gutters(html)).toEqual(['list: 1 2 3 6', 'list: 8']);
  expect(html.match(/data-source-list-line="\d"/g)).toHaveLength(5);
});

test('the paragraphs of a quote are blocks, the quote is none', () => {
  const html = renderMarkdown('> one\n>\n> two');
  expect(gutters(html)).toEqual(['plain: 1', 'plain: 3']);
  expect(html).toMatch(/^<blockquote>\n<div class="source-block"/);
});

test.each([
  ['```js\na < b\n\n```', 'code: 2 3', 'class="language-js"'],
  ['    a\n\n    b', 'code: 1 2 3', '<code><span'],
  ['```\n```', 'code: ', 'data-source-start="1" data-source-end="2"'],
  ['```\nopen', 'code: 2', '<span class="source-code-line" data-source-code-line="2">open</span>'],
  [
    '~~~Mermaid x\nA-->B & C\nD\n~~~',
    'diagram: 2–3',
    '<code data-mermaid-source>A--&gt;B &amp; C\nD\n</code>',
  ],
  ['```mermaid\n```', 'diagram: 1 2', '<code data-mermaid-source></code>'],
])('code lines are numbered as they stand in the file: %j', (source, gutter, markup) => {
  const html = renderMarkdown(source);
  expect(gutters(html)).toEqual([gutter]);
  expect(html).toContain(markup);
});

test('a line of dashes in a component makes no heading of the text above it', () => {
  const html = renderMarkdown('text\n<Timeline>\ndate | title\n---\n</Timeline>');
  expect(gutters(html)).toEqual(['plain: 1', 'plain: 2 3 4 5']);
  expect(html).not.toContain('<h2');
});

test('the last lines of a very long component share a button', () => {
  const [gutter = ''] = gutters(renderMarkdown(`<Timeline>\n${'a\n'.repeat(2100)}</Timeline>`));
  expect(gutter.split(' ').slice(-2)).toEqual(['2000', '2001–2102']);
});

test('raw HTML stays text, but for a line break', () => {
  expect(renderMarkdown('<script>x</script> <b onclick="y">')).toContain(
    '&lt;script&gt;x&lt;/script&gt; &lt;b onclick=&quot;y&quot;&gt;',
  );
  expect(renderMarkdown('| a<br>b <BR /> c |\n| - |')).toContain('a<br>b <br> c</th>');
});

test.each([
  '[',
  '# [',
  '[a](',
  '![',
  '`',
  '|',
  '<img ',
  '<',
  'a=',
  '<br ',
  '# ',
  '|a|\n|-|\n\n',
  '> # a\nb\n',
  '\u3000\n',
  '<span style="color:#16a34a">',
  '<span style="color:red">',
  '<span style="color:#16a34a">a</span>',
])('a run of %j renders in time that grows with its length', (piece) => {
  const processorTime = (length: number) => {
    const before = process.cpuUsage();
    renderMarkdown(`${piece.repeat(length / piece.length)}</span>`);
    return process.cpuUsage(before).user / 1000;
  };
  // Eight times the text takes eight times as long, where a quadratic rule would take 64 times.
  const short = processorTime(30_000);
  expect(processorTime(240_000)).toBeLessThan(25 * Math.max(short, 40));
});

test('a table is a card whose rows know their lines; its header reaches over the line below', () => {
  const html = renderMarkdown('\n| A | |\n| --- | --: |\n| <br>x | ~~y~~ ![z](z.png) |\n| 1 |\n');
  expect(gutters(html)).toEqual(['table: 2–3 4 5']);
  expect(html).toContain('<tr data-source-table-line="2" data-source-table-end="3">');
  expect(html).toContain('<th style="text-align:right"></th>');
  expect(html).toMatch(/<table><colgroup/);
});

test('a long table is one table', () => {
  const html = renderMarkdown(`| a |\n| - |\n${'| 1 |\n'.repeat(2000)}`);
  expect(html.match(/<td>1<\/td>/g)).toHaveLength(2000);
});

test('each cell of a long table may show one picture', () => {
  const definition = '[yes]: https://example.org/badges/supported-in-all-versions.svg "Supported"';
  const html = renderMarkdown(`| a |\n| - |\n${'| ![yes] |\n'.repeat(2000)}\n${definition}`);
  expect(html.match(/<img /g)).toHaveLength(2000);
});

test('the colours of the palette are shown, with Markdown inside; other spans stay text', () => {
  const html = renderMarkdown(
    '<span style="background-color:#dc262633;color:#16a34a">a **b**</span> <span style="color:red">c</span>',
  );
  expect(html).toContain(
    '<span class="tessen-text-color tessen-text-highlight" style="color:#16a34a;background-color:#dc262633">a <strong>b</strong></span> &lt;span',
  );
});
