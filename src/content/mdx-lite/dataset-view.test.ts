import { expect, test } from 'vitest';
import { createTranslator } from '../../../public/i18n.js';
import { datasetReferencesFromMarkdown } from './dataset-references.js';
import { renderDatasetView } from './dataset-view.js';
import { MDX_MESSAGES } from './messages.js';
import type { MdxLiteAttributes } from './syntax.js';

function render(attributes: MdxLiteAttributes, content = ''): string {
  const meta = { name: 'Chart', attributes: { dataset: 'sales.dataset.json', ...attributes } };
  return renderDatasetView({ meta, content }, createTranslator(MDX_MESSAGES));
}

test('the placeholder holds its request, the time intervals and a note', () => {
  const attributes = {
    type: 'bar',
    granularity: 'Month',
    granularityOptions: 'month,Quarter,month',
  };
  expect(render(attributes)).toBe(
    '<section class="mdx-component mdx-dataset-view" data-mdx-component="Chart" data-mdx-dataset-view="true"' +
      ' data-dataset-request="%7B%22component%22%3A%22Chart%22%2C%22dataset%22%3A%22sales.dataset.json%22%2C%22attributes%22%3A%7B%22type%22%3A%22bar%22%7D%2C%22query%22%3A%7B%7D%2C%22granularityOptions%22%3A%5B%22month%22%2C%22quarter%22%5D%7D"' +
      ' data-dataset-default-granularity="month">' +
      '<div class="mdx-dataset-controls" role="group" aria-label="Dataset time interval" hidden>' +
      '<button type="button" class="mdx-dataset-granularity is-active" data-dataset-granularity="month" aria-pressed="true">Month</button>' +
      '<button type="button" class="mdx-dataset-granularity" data-dataset-granularity="quarter" aria-pressed="false">Quarter</button>' +
      '</div><div class="mdx-dataset-result" data-dataset-result aria-live="polite">' +
      '<p class="mdx-dataset-loading">Loading dataset…</p></div></section>',
  );
});

test('without settings all intervals are offered; the body is the query', () => {
  const html = render({}, '```query\n{"from": "2024-01-01"}\n```');
  expect(html).toContain('data-dataset-default-granularity="auto"');
  expect(html.match(/(?<=data-dataset-granularity=")\w+/g)).toEqual([
    'day',
    'week',
    'month',
    'quarter',
  ]);
  expect(html).toContain(encodeURIComponent('"query":{"from":"2024-01-01"}'));
});

test.each([
  [{}, 'a,b', 'A dataset component body may contain only a fenced query JSON object.'],
  [{}, '```json\n{}\n```', 'A dataset component body may contain only a fenced query JSON object.'],
  [{}, '```query\n{\n```', 'Dataset query must contain valid JSON.'],
  [{}, '```query\n[]\n```', 'Dataset query must be a JSON object.'],
  [{ granularityOptions: ',' }, '', 'granularityOptions supports day, week, month, and quarter.'],
  [
    { granularityOptions: 'hour' },
    '',
    'granularityOptions supports day, week, month, and quarter.',
  ],
  [
    { granularityOptions: 'day', granularity: 'week' },
    '',
    'granularity must be included in granularityOptions.',
  ],
])('%j over %j is refused', (attributes, content, message) => {
  expect(() => render(attributes, content)).toThrow(message);
});

test('a document depends on the datasets that its components name', () => {
  const markdown = `
<Chart dataset=" a.dataset.json " />
<DataTable dataset="b.dataset.json">
\`\`\`query
{}
</DataTable>
<Timeline dataset="no.dataset.json" />
<Chart dataset="" />
~~~~
<Chart dataset="no.dataset.json" />
\`\`\`
~~~
<Chart dataset="b.dataset.json"/>
<Chart dataset="no.dataset.json">
\`\`\`
<Chart dataset="no.dataset.json"/>`;
  expect(datasetReferencesFromMarkdown(markdown)).toEqual([' a.dataset.json ', 'b.dataset.json']);
});

test('looking for datasets costs no more than the length of the document', () => {
  const start = process.cpuUsage();
  expect(datasetReferencesFromMarkdown('<Chart>\n'.repeat(40_000))).toEqual([]);
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
});
