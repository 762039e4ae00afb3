import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderMarkdown } from '../src/content/markdown/renderer.js';
import { attachDatasetViews, type DatasetViews } from './dataset-view.js';
import { element } from './testing/element.js';

interface Exchange {
  readonly url: string;
  readonly body: { readonly granularity: string };
  readonly answer: (body: unknown, status?: number) => void;
}

let exchanges: Exchange[];
let selections: Map<string, string>;
let rendered: string[];
let views: DatasetViews;

const view = () => element('.mdx-dataset-view');
const result = () => element('.mdx-dataset-result');
const buttons = () =>
  Array.from(document.querySelectorAll<HTMLButtonElement>('.mdx-dataset-granularity'), (button) =>
    [button.textContent, button.ariaPressed === 'true' && '*', button.disabled && '-']
      .filter(Boolean)
      .join(''),
  );

/** The next request that the page sends. */
async function exchange(): Promise<Exchange> {
  await expect.poll(() => exchanges).not.toHaveLength(0);
  const next = exchanges.shift();
  if (!next) throw new Error('No request was sent.');
  return next;
}

const answer = (granularity: string, available: readonly string[], meta = {}) => ({
  html: `<div class="mdx-component">Sales by ${granularity}</div>`,
  meta: { granularity, availableGranularities: available, datasetId: 'sales', ...meta },
});

function openDocument(attributes = ''): void {
  element('#preview').innerHTML = renderMarkdown(
    `# Sales\n\n<Chart dataset="sales.dataset.json" ${attributes}/>\n`,
  );
}

beforeEach(() => {
  exchanges = [];
  selections = new Map();
  rendered = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    const request = new Request(input, options);
    const body = await request.json();
    return new Promise((resolve) => {
      exchanges.push({
        url: request.url.replace(window.location.origin, ''),
        body,
        answer: (data, status = 200) => resolve(new Response(JSON.stringify(data), { status })),
      });
    });
  });
  document.body.innerHTML = '<div id="preview"></div>';
  views = attachDatasetViews(element('#preview'), {
    getContext: () => ({ repo: 'docs', file: 'a b.md', locale: 'fr' }),
    selections,
    onRendered: (container) => rendered.push(container.textContent ?? ''),
  });
});

afterEach(() => {
  views.destroy();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test('a view asks the server and offers what the data allows', async () => {
  openDocument('type="bar"');
  const { url, body, answer: reply } = await exchange();
  expect(url).toBe('/api/dataset-query?repo=docs&file=a+b.md&locale=fr');
  expect(body).toEqual({
    component: 'Chart',
    dataset: 'sales.dataset.json',
    attributes: { type: 'bar' },
    query: {},
    granularityOptions: ['day', 'week', 'month', 'quarter'],
    granularity: 'auto',
  });
  expect(result().textContent).toBe('Loading dataset…');
  expect([view().ariaBusy, element('.mdx-dataset-controls').hidden]).toEqual(['true', true]);
  expect(buttons()).toEqual(['Day-', 'Week-', 'Month-', 'Quarter-']);

  const meta = { from: '2024-01', to: '2024-06', sourceRows: 6, totalRows: 9, dataThrough: 'June' };
  reply(answer('week', ['month', 'week', 'year'], { ...meta, partialPeriodCount: 1 }));
  await expect.poll(() => view().ariaBusy).toBe('false');
  expect(buttons()).toEqual(['Week*', 'Month']);
  expect(element('.mdx-dataset-controls').hidden).toBe(false);
  expect(element('.mdx-dataset-meta-details').textContent).toBe(
    'sales · 2024-01 to 2024-06 · 6 of 9 source rows · data through June',
  );
  expect(element('.mdx-dataset-warning').textContent).toBe('1 displayed periods are partial.');
  expect(rendered).toHaveLength(1);
});

test('the interval that a reader chose comes back when the document is rendered again', async () => {
  openDocument();
  (await exchange()).answer(answer('week', ['week', 'month']));
  await expect.poll(buttons).toEqual(['Week*', 'Month']);
  element('[data-dataset-granularity=month]').click();
  expect(result().textContent).toContain('Sales by week');
  expect(buttons()).toEqual(['Week-', 'Month*-']);
  (await exchange()).answer(answer('month', ['week', 'month']));
  await expect.poll(() => result().textContent).toContain('Sales by month');

  openDocument();
  const first = await exchange();
  expect(first.body.granularity).toBe('auto');
  first.answer(answer('week', ['week', 'month']));
  const second = await exchange();
  expect(second.body.granularity).toBe('month');
  expect(rendered).toHaveLength(2);
  second.answer(answer('month', ['week', 'month']));
  await expect.poll(buttons).toEqual(['Week', 'Month*']);

  openDocument();
  (await exchange()).answer(answer('week', ['week']));
  await expect.poll(buttons).toEqual(['Week*']);
  expect([...selections.values()]).toEqual(['week']);
  expect(exchanges).toEqual([]);
});

test('newer data keeps the interval that is shown, and what somebody does in its table', async () => {
  const table = (rows: string) =>
    '<div class="mdx-component mdx-data-table"><div class="table-card">' +
    '<div class="table-toolbar"><input data-table-search></div>' +
    `<div class="table-scroll" style="height: 20px; overflow: auto"><table><tr>${rows}</table></div></div></div>`;
  const month = (rows: string) => ({ ...answer('month', ['week', 'month']), html: table(rows) });
  openDocument();
  (await exchange()).answer(answer('week', ['week', 'month']));
  await expect.poll(buttons).toEqual(['Week*', 'Month']);
  element('[data-dataset-granularity=month]').click();
  (await exchange()).answer(month('<td>1<tr><td>2<tr><td>3'));
  await expect.poll(() => element('td').textContent).toBe('1');
  const search = element('input');
  search.focus();
  element('.table-scroll').scrollTop = 15;

  // A line came in above it, and another view with other intervals stands in its place.
  for (const [key] of selections) selections.set(key, 'week');
  views.refresh();
  (await exchange()).answer(answer('week', ['week', 'month']));
  const second = await exchange();
  expect(second.body.granularity).toBe('month');
  second.answer(month('<td>4<tr><td>5<tr><td>6'));
  await expect.poll(() => element('td').textContent).toBe('4');
  expect(document.activeElement).toBe(search);
  expect(element('.table-scroll').scrollTop).toBe(15);
});

test.each([
  [{ error: 'No such dataset <x>.' }, 400, 'No such dataset <x>.'],
  [null, 500, 'Failed to load dataset.'],
  [answer('day', ['week']), 200, 'Failed to load dataset.'],
])(
  '%j with status %d shows an error, and lets the reader try again',
  async (body, status, text) => {
    openDocument('granularity="day"');
    (await exchange()).answer(body, status);
    await expect.poll(() => element('.mdx-component-error').textContent).toBe(text);
    expect(buttons()).toEqual(['Day*', 'Week', 'Month', 'Quarter']);
  },
);

test('only the latest answer counts, and a damaged request is not sent', async () => {
  openDocument();
  const first = await exchange();
  delete view().dataset['datasetHydrated'];
  views.hydrate();
  const second = await exchange();
  second.answer(answer('month', ['month']));
  await expect.poll(() => rendered).toHaveLength(1);
  first.answer({ error: 'Too late.' }, 500);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(result().textContent).toContain('Sales by month');

  view().dataset['datasetRequest'] = '%7B';
  element('[data-dataset-granularity=month]').click();
  expect(element('.mdx-component-error').textContent).toBe('Failed to load dataset.');
  expect(exchanges).toEqual([]);
});
