import { expect, test } from 'vitest';
import { renderMdxLiteComponent, renderMdxLiteRows } from './render.js';
import type { MdxLiteAttributes } from './syntax.js';

function render(
  name: string,
  content: string,
  attributes: MdxLiteAttributes = {},
  locale = 'en',
): string {
  return renderMdxLiteComponent({ meta: { name, attributes }, content }, { locale });
}

test('what fails shows as an error box in the place of the component', () => {
  expect(render('Timeline', '', {}, 'zh')).toBe(
    '<div class="mdx-component-error" data-mdx-component="Timeline">' +
      'MDX 组件渲染失败：Timeline requires CSV or JSON rows.</div>',
  );
});

const UNTERMINATED = 'Delimited data contains an unterminated quoted field.';
const DATASETS = 'External datasets support Chart and DataTable.';

test.each([
  ['Widget', '', {}, 'Unsupported MDX-lite component.'],
  ['DataTable', '[{}]', {}, 'DataTable requires CSV, JSON, or a Markdown table.'],
  ['MetricGrid', 'label,value', {}, 'MetricGrid requires CSV, JSON, or a Markdown table.'],
  ['Chart', '', {}, 'Chart requires CSV or JSON rows.'],
  ['FlowDiagram', '{"nodes": []}', {}, 'FlowDiagram requires nodes.'],
  ['Chart', 'a\n"1', {}, UNTERMINATED],
  ['DecisionBox', '```csv\nlabel\n"1\n```', {}, UNTERMINATED],
  ['Timeline', '[1', {}, 'Failed to render MDX component: '],
  ['Timeline', '', { dataset: '' }, DATASETS],
  ['Chart', '', { dataset: ' ' }, 'dataset must point to a .dataset.json manifest.'],
])('%s over %j with %j explains its failure', (name, body, attributes, message) => {
  const html = render(name, body, attributes);
  expect(html).toContain('class="mdx-component-error"');
  expect(html).toContain(message);
});

test('rows of a dataset become a table under their titles, or a chart', () => {
  const rows = [{ period: '2024-01', constructor: 1.5 }];
  const table = renderMdxLiteRows('DataTable', rows, {
    columns: 'period,constructor',
    columnLabels: { period: 'Month' },
  });
  expect(table).toContain('<thead><tr><th>Month</th><th>constructor</th></tr></thead>');
  expect(table).toContain('<tbody><tr><td>2024-01</td><td>1.5</td></tr></tbody>');
  expect(renderMdxLiteRows('Chart', rows, { series: 'constructor' })).toContain('<svg');
  expect(renderMdxLiteRows('Timeline', rows)).toContain(DATASETS);
});

test('a table shows its cells as written and keeps the order of its columns', () => {
  const html = render('DataTable', 'region,2023\n<b>,007\nSouth,1.10', {
    title: 'A & B',
    copy: 'on',
  });
  expect(html).toMatch(
    /^<div class="mdx-component mdx-data-table" data-mdx-component="DataTable"><div class="table-card/,
  );
  expect(html).toContain('data-table-copy');
  expect(html).toContain(
    '</colgroup><caption>A &amp; B</caption>' +
      '<thead><tr><th>region</th><th>2023</th></tr></thead>' +
      '<tbody><tr><td>&lt;b&gt;</td><td>007</td></tr><tr><td>South</td><td>1.10</td></tr></tbody></table>',
  );
});

test('a table has the columns of all its rows, or those it names', () => {
  const body = '[{"b": 0, "1": false}, {"a": null}]';
  expect(render('DataTable', body)).toContain(
    '<tr><th>1</th><th>b</th><th>a</th></tr></thead>' +
      '<tbody><tr><td>false</td><td>0</td><td></td></tr><tr><td></td><td></td><td></td></tr></tbody>',
  );
  expect(render('DataTable', body, { columns: 'a, x' })).toContain('<tr><th>a</th><th>x</th></tr>');
});

test('a timeline shows what each row holds', () => {
  expect(
    render('Timeline', 'date,time,event,status\n3 May,,A & B,Done\n,9:00,C,\n0,,D,risk', {
      title: 'T',
    }),
  ).toBe(
    '<section class="mdx-component mdx-timeline" data-mdx-component="Timeline">' +
      '<h3 class="mdx-component-title">T</h3><ol class="mdx-timeline-list">' +
      [
        ['done', '<time>3 May</time><strong>A &amp; B</strong>'],
        ['default', '<strong>C</strong>'],
        ['blocked', '<strong>D</strong>'],
      ]
        .map(
          ([status, content]) =>
            `<li class="mdx-timeline-item is-${status}"><div class="mdx-timeline-marker" aria-hidden="true"></div>` +
            `<div class="mdx-timeline-content">${content}</div></li>`,
        )
        .join('') +
      '</ol></section>',
  );
});

test.each([
  ['Timeline', 'Date,Title\n3 May,A', '<time>3 May</time><strong>A</strong>'],
  ['MetricGrid', '| LABEL | Value |\n|---|---|\n| A | 3 |', 'A</span><strong>3</strong>'],
  ['DecisionBox', 'Item,Summary\nWhy,Fast', '<dt>Why</dt><dd>Fast</dd>'],
  ['FlowDiagram', '[{"Label": "First"}]', '>First</tspan>'],
])('a %s finds its columns whatever their capitals', (name, body, content) => {
  expect(render(name, body)).toContain(content);
});

test('a metric grid shows figures, also 0, and marks their trend', () => {
  const html = render(
    'MetricGrid',
    'label,value,delta,note\nErrors,0,-3,\nSpeed,9 ms,+3%,p95\n,,1,\n,4,0,',
  );
  const item = (status: string, content: string) =>
    `<article class="mdx-metric-item is-${status}">${content}</article>`;
  expect(html).toBe(
    '<section class="mdx-component mdx-metric-grid" data-mdx-component="MetricGrid"><div class="mdx-metric-grid-items">' +
      item(
        'risk',
        '<span class="mdx-metric-label">Errors</span><strong>0</strong><span class="mdx-metric-delta">-3</span>',
      ) +
      item(
        'good',
        '<span class="mdx-metric-label">Speed</span><strong>9 ms</strong><span class="mdx-metric-delta">+3%</span><p>p95</p>',
      ) +
      item('neutral', '<strong>4</strong><span class="mdx-metric-delta">0</span>') +
      '</div></section>',
  );
  expect(render('MetricGrid', 'label,value\nSum,"1,234,567.89 €"')).toContain(
    'grid-items" style="--metric-width: 13.9em">',
  );
  expect(render('MetricGrid', `label,value\nSum,${'3 '.repeat(200_000)}`)).toContain('<strong>3');
  expect(render('MetricGrid', 'label,status,delta\nA,neutral,\nB,,-3')).toMatch(
    /is-watch.*is-neutral/,
  );
});

test('a decision lists its items under its badges', () => {
  const attributes = { title: 'Use SQL', status: 'done', owner: 'Ada', source: 'RFC 7' };
  expect(render('DecisionBox', 'item,value\nWhy,`a<b` is **fast**\nNo', attributes, 'zh-CN')).toBe(
    '<section class="mdx-component mdx-decision-box is-accepted" data-mdx-component="DecisionBox">' +
      '<div class="mdx-decision-header"><span class="mdx-component-kicker">决策</span>' +
      '<h3 class="mdx-component-title">Use SQL</h3><div class="mdx-decision-badges">' +
      '<span class="mdx-decision-badge">accepted</span><span class="mdx-decision-badge">Ada</span>' +
      '<span class="mdx-decision-badge">RFC 7</span></div></div><dl class="mdx-decision-list">' +
      '<div><dt>Why</dt><dd><code>a&lt;b</code> is <strong>fast</strong></dd></div>' +
      '<div><dt>No</dt></div></dl></section>',
  );
});

test.each([
  ['', ''],
  ['A 24" screen\n\nis\nenough', '<p>A 24&quot; screen</p><p>is enough</p>'],
  [
    '[RFC](a.md) says:\n- **a**\n* b\n\n- c',
    '<p>[RFC](a.md) says:</p><ul><li><strong>a</strong></li><li>b</li></ul><ul><li>c</li></ul>',
  ],
  ['```text\n3" | 4"\n```', '<p>3&quot; | 4&quot;</p>'],
  [
    'We compared price, value, and service,\nand chose A, the cheapest',
    '<p>We compared price, value, and service, and chose A, the cheapest</p>',
  ],
  ['```text\nWhat we get, value\nA, B\n```', '<p>What we get, value A, B</p>'],
  ['- Cost, value\n- Risk, time', '<ul><li>Cost, value</li><li>Risk, time</li></ul>'],
  ['Summary\nFast, cheap', '<p>Summary Fast, cheap</p>'],
  ['A\n| value |\n|---|\n| B |', '<p>A | value | |---| | B |</p>'],
  [
    '**All of `a/*`** and `b/**`',
    '<p><strong>All of <code>a/&#42;</code></strong> and <code>b/&#42;&#42;</code></p>',
  ],
  ['```csv\na\nb\n```', '<p>``<code>csv a b </code>``</p>'],
])('a decision may be free text: %j', (body, content) => {
  expect(render('DecisionBox', body, { status: 'maybe' })).toMatch(
    /is-default".*>default<\/span><\/div><\/div><div class="mdx-decision-body">/,
  );
  expect(render('DecisionBox', body)).toContain(
    `</span></div><div class="mdx-decision-body">${content}</div></section>`,
  );
});

test.each([
  [
    'DataTable',
    `${Array.from({ length: 6000 }, (_, column) => column).join(',')}\n${'1\n'.repeat(6000)}`,
    '<td>',
    200_000,
  ],
  ['DataTable', `a\n${'1\n'.repeat(200_001)}`, '<td>', 200_000],
  ['Timeline', `title\n${'a\n'.repeat(6000)}`, '<li', 5000],
  ['MetricGrid', `label\n${'a\n'.repeat(6000)}`, '<article', 5000],
  ['DecisionBox', `label\n${'a\n'.repeat(6000)}`, '<dt>', 5000],
  ['FlowDiagram', `id\n${'a\n'.repeat(6000)}`, '<g', 5000],
  ['Chart', `x,a\n${'1,2\n'.repeat(6000)}`, 'data-chart-mark', 5000],
])('a %s ends with a sentence where more would hold up the server', (name, body, mark, count) => {
  const html = renderMdxLiteComponent({
    meta: { name, attributes: { series: 'a' } },
    content: body,
  });
  expect(html.split(mark)).toHaveLength(count + 1);
  expect(html).toContain('Only the beginning is shown here');
});
