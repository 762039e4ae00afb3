import { expect, test } from 'vitest';
import { createTranslator } from '../../../public/i18n.js';
import { renderChartRows } from './chart.js';
import { MDX_MESSAGES } from './messages.js';
import { extractRows } from './rows.js';
import type { MdxLiteAttributes } from './syntax.js';

function render(body: string, attributes: MdxLiteAttributes): string {
  return renderChartRows(extractRows(body), attributes, createTranslator(MDX_MESSAGES));
}

/** Some attributes of every element whose tag begins like this. */
function elements(html: string, tag: string, ...names: string[]): string[] {
  const tags = html.match(new RegExp(`<${tag}[^>]*>`, 'g')) ?? [];
  return tags.map((found) =>
    names.map((name) => new RegExp(` ${name}="([^"]*)"`).exec(found)?.[1]).join(' '),
  );
}

function texts(html: string, className: string): string[] {
  return html.match(new RegExp(`(?<=class="${className}"[^>]*>)[^<]*`, 'g')) ?? [];
}

const SALES = 'quarter,A,B\nQ1,3,n/a\nQ2,7,"1,200"\nQ3,-12,12%';

test('a chart is a figure with its parts in their order', () => {
  const html = render('q,a\nQ1,1000\nQ2,2000', {
    y: 'a',
    type: 'BAR',
    title: 'A & B',
    note: 'N',
    unit: 'kg',
  });
  expect(html).toMatch(
    /^<figure class="mdx-component mdx-chart" data-mdx-component="Chart"><figcaption>A &amp; B<\/figcaption><svg viewBox="0 0 880 360" role="img" aria-label="A &amp; B">/,
  );
  expect(html).toMatch(/<\/svg><p class="mdx-chart-note">N<\/p><\/figure>$/);
  const parts = [
    'mdx-chart-legend-label',
    'mdx-chart-grid-line',
    'mdx-chart-y-label',
    'mdx-chart-active-guide',
    'mdx-chart-axis-line',
    'mdx-chart-unit-label',
    'data-chart-mark',
    'mdx-chart-value-label',
    'mdx-chart-x-tick',
    'mdx-chart-x-label',
    'mdx-chart-x-hit-target',
  ];
  const places = parts.map((part) => html.indexOf(part));
  expect(places).toEqual(places.filter((place) => place >= 0).sort((a, b) => a - b));
  expect(texts(html, 'mdx-chart-unit-label')).toEqual(['Unit: kg']);
});

test.each([
  ['no series is named', SALES, {}],
  ['the series has no numbers', 'x,a\n1,n/a', { y: 'a' }],
  ['the only series is the x field', SALES, { y: 'quarter' }],
])('a chart is refused when %s', (_, body, attributes) => {
  expect(() => render(body, attributes)).toThrow('Chart requires x and numeric series fields.');
});

test.each([
  [
    { type: 'combo', bars: 'A,B' },
    'combo charts require at least one bar series and one line series.',
  ],
  [
    { type: 'combo-dual-axis', y: 'A,B', left: 'B' },
    'combo-dual-axis charts require at least one right-axis series.',
  ],
])('a combo needs all its parts: %j', (attributes, message) => {
  expect(() => render(SALES, attributes)).toThrow(message);
});

test.each([
  ['1,234.5', '1235'],
  ['1 234 567', '1234567'],
  ['12,34,567', '1234567'],
  ['\u22125', '-5'],
  ['3,5', undefined],
  ['0,125', undefined],
  ['1,234,5', undefined],
])('a chart draws %j as %j', (written, label) => {
  const html = render(`\`\`\`tsv\nx\ta\n1\t${written}\n2\t7\n\`\`\``, { y: 'a', type: 'line' });
  expect(texts(html, 'mdx-chart-value-label')).toEqual(label ? [label, '7'] : ['7']);
});

test('columns and marks carry the readings that the page shows', () => {
  const html = render('q,a,b\nQ1,3.14159,\nQ2,-0.001,"1,200"', {
    y: 'a,b',
    aLabel: 'A "1"',
    unit: '%',
  });
  const attributes = ['data-chart-x-index', 'data-chart-tooltip', 'aria-label'];
  const first = '0 Q1\\nA &quot;1&quot;: 3.14% Q1, A &quot;1&quot;: 3.14%';
  const second =
    '1 Q2\\nA &quot;1&quot;: -0.001%\\nb: 1200% Q2, A &quot;1&quot;: -0.001%, b: 1200%';
  expect(elements(html, 'circle class="mdx-chart-point"', ...attributes)).toEqual([
    first,
    second,
    second,
  ]);
  expect(
    elements(
      html,
      'rect class="mdx-chart-x-hit-target"',
      'x',
      'width',
      'data-chart-x-position',
      ...attributes,
    ),
  ).toEqual([`58.0 398.0 58.0 ${first}`, `456.0 398.0 854.0 ${second}`]);
  expect(html.match(/data-chart-mark="true"/g)).toHaveLength(3);
});

test('lines bridge their gaps and label their points by turns above and below', () => {
  const html = render('q,a,b\n1,0,0\n2,,10\n3,10,5', { y: 'a,b', type: 'none' });
  expect(elements(html, 'polyline', 'points', 'stroke')).toEqual([
    '58.0,296.0 854.0,87.7 #2563eb',
    '58.0,296.0 456.0,87.7 854.0,191.8 #dc2626',
  ]);
  // The first point of both is the same.
  expect(elements(html, 'text class="mdx-chart-value-label"', 'y')).toEqual([
    '286.0',
    '77.7',
    '105.7',
    '209.8',
  ]);
});

test('a number stands nearest to its own line, or only in the tooltip', () => {
  const html = render('q,a,b,c,d\n1,100,50,47,45', { y: 'a,b,c,d', type: 'line' });
  const numbers = texts(html, 'mdx-chart-value-label');
  const heights = elements(html, 'text class="mdx-chart-value-label"', 'y');
  expect([numbers, heights]).toEqual([
    ['100', '50', '45'],
    ['77.7', '181.8', '232.3'],
  ]);
});

test('a legend has as many rows as its names need', () => {
  const names = Array.from({ length: 12 }, (_, index) => `Region ${index} of the world`);
  const html = render(`q,${names.join()}\n1${',1'.repeat(12)}`, { y: names.join() });
  expect(texts(html, 'mdx-chart-legend-label')).toEqual(names);
  const rows = new Set(elements(html, 'text class="mdx-chart-legend-label"', 'y'));
  expect([...rows]).toEqual(['-33', '-13', '7', '27']);
  expect(elements(html, 'svg', 'viewBox')).toEqual(['0 -60 880 420']);
});

test.each([
  ['bar', { y: 'a,b' }, ['239.0 77.3 36.0 125.0 #2563eb', '637.0 202.3 36.0 62.5 #2563eb']],
  [
    'grouped-bar',
    { y: 'a,b', bColor: ' #0F0 ', aColor: '#ggg' },
    [
      '239.0 153.1 16.0 71.4 #2563eb',
      '637.0 224.6 16.0 35.7 #2563eb',
      '257.0 188.9 16.0 35.7 #0F0',
      '655.0 81.7 16.0 142.9 #0F0',
    ],
  ],
  [
    'stacked-bar',
    { y: 'a,b' },
    [
      '233.0 196.0 48.0 100.0 #2563eb',
      '233.0 146.0 48.0 50.0 #dc2626',
      '631.0 96.0 48.0 200.0 #dc2626',
    ],
  ],
  ['combo', { y: 'a,b' }, ['242.0 153.1 28.0 71.4 #2563eb', '640.0 224.6 28.0 35.7 #2563eb']],
  [
    'combo-dual-axis',
    { y: 'a,b' },
    ['234.0 77.3 28.0 125.0 #2563eb', '616.0 202.3 28.0 62.5 #2563eb'],
  ],
])('the bars of a %s chart', (type, attributes, bars) => {
  const html = render('q,a,b\n1,10,5\n2,-5,20', { type, ...attributes });
  const found = elements(html, 'rect[^>]*data-chart-mark', 'x', 'y', 'width', 'height', 'fill');
  expect(found).toEqual(bars);
});

test('the second axis has a scale and a unit of its own', () => {
  const attributes = { type: 'combo-dual-axis', bars: 'a', lines: 'b', unit: 'kg', rightUnit: '%' };
  const html = render('q,a,b\n1,10,0.5\n2,20,1', attributes);
  expect(texts(html, 'mdx-chart-y-label')).toEqual(['0', '5', '10', '15', '20', '25']);
  expect(texts(html, 'mdx-chart-y-label mdx-chart-right-y-label')).toEqual([
    '0',
    '0.2',
    '0.4',
    '0.6',
    '0.8',
    '1',
    '1.2',
  ]);
  expect(texts(html, 'mdx-chart-unit-label mdx-chart-right-unit-label')).toEqual(['Unit: %']);
  expect(html).toContain('1\\na: 10 kg\\nb: 0.5%');
});

test('labels that would collide give way, but highlighted ones stay', () => {
  const days = Array.from(
    { length: 30 },
    (_, index) => `2024-01-${String(index + 1).padStart(2, '0')}`,
  );
  const html = render(`day,a\n${days.map((day) => `${day},1`).join('\n')}`, {
    y: 'a',
    highlight: '2024-01-03',
    labels: ' OFF ',
  });
  const shown = [0, 3, 6, 9, 12, 15, 18, 21, 24, 29].map((index) => days[index]);
  expect(texts(html, 'mdx-chart-x-label')).toEqual(shown);
  expect(texts(html, 'mdx-chart-x-label mdx-chart-highlight-label')).toEqual(['2024-01-03']);
  expect(html.match(/is-minor/g)).toHaveLength(19);
  expect(html).not.toContain('mdx-chart-value-label');
});

test('highlighted labels have as many rows as they need', () => {
  const days = Array.from({ length: 90 }, (_, index) => `day ${index + 1}`);
  const highlighted = days.slice(20, 30);
  const html = render(`day,a\n${days.map((day) => `${day},1`).join('\n')}`, {
    y: 'a',
    highlight: highlighted.join(),
  });
  expect(texts(html, 'mdx-chart-x-label mdx-chart-highlight-label')).toEqual(highlighted);
});

test('a chart says that it has not all of its series', () => {
  const fields = Array.from({ length: 41 }, (_, index) => `s${index}`).join(',');
  const html = render(`x,${fields}\n1${',2'.repeat(41)}`, { series: fields });
  expect(html).toContain('Only the beginning is shown here');
});
