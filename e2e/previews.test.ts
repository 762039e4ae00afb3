import { expect, test } from 'vitest';
import { SALES_MANIFEST } from '../src/server/testing/sales-manifest.js';
import { openWorkbench } from './workbench.js';

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

test('every kind of file shows what is in it', async () => {
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Files\n\n## Picture\n\n![dot](dot.png)\n',
      'dot.png': PIXEL,
      'data.csv': 'name,value\n"a, b",1\n',
      'data.json': '{"list":[1,{"deep":null}],"id":12345678901234567890}',
      'data.jsonl': '{"a":1}\nbroken\n',
      'page.html':
        '<h1>Framed</h1><script>try { parent.document.title = "reached" } catch {}</script>',
      'code.py': 'print("x")\n',
      'thing.bin': Buffer.from([0, 1, 2]),
      'latin.md': Buffer.from('# Caf\u00e9\n', 'latin1'),
    },
  });
  await page.waitForFunction(
    () => document.querySelector<HTMLImageElement>('.tessen-image')?.naturalWidth,
  );
  const outline = page.locator('#document-outline');
  await outline.waitFor();
  const expected = [
    ['dot.png', '.file-preview-image img'],
    ['data.csv', 'td:text-is("a, b")'],
    ['data.json', '.json-tree-meta:text-is("Array(2)")'],
    ['data.json', '.json-tree-value:text-is("12345678901234567890")'],
    ['data.jsonl', '.ndjson-record-invalid'],
    ['code.py', 'code.language-code:has-text("print")'],
    ['thing.bin', '.file-preview-message h1'],
    ['page.html', 'iframe.is-html'],
  ] as const;
  for (const [file, shown] of expected) {
    await page.click(`[data-tree-path="${file}"]`);
    await page.waitForSelector(`#document-content ${shown}`);
  }
  await outline.waitFor({ state: 'hidden' });
  await page.click('[data-tree-path="latin.md"]');
  await page.waitForSelector('#document-content h1:has-text("Caf")');
  // Where one document cannot be edited, others still can.
  expect(await page.isEnabled('#document-new')).toBe(true);
  await page.click('[data-tree-path="thing.bin"]');
  await page.route('**/api/open-source?*', (route) => route.fulfill({ status: 500 }));
  await page.click('text=Open in system application');
  await page.waitForSelector('#copy-toast:text("Could not open the file")');
  await page.click('[data-tree-path="page.html"]');
  await page.frameLocator('iframe').locator('h1:text-is("Framed")').waitFor();
  await expect.poll(() => page.title()).toBe('Corvane');
});

test('pictures have the size that their text or their file says', async () => {
  const drawing = (size: string) => `<svg xmlns="http://www.w3.org/2000/svg" ${size}/>`;
  const { page } = await openWorkbench({
    files: {
      'README.md': 'Words\n![a](a.svg)\n\n<img src="b.svg" height="50">\n',
      'a.svg': drawing('viewBox="0 0 300 100"'),
      'b.svg': drawing('width="300" height="100"'),
    },
  });
  const sizeOf = (name: string) =>
    page.locator(`img[src*="${name}.svg"]`).evaluate((image: HTMLImageElement) => {
      const { width, height } = image.getBoundingClientRect();
      return [Math.round(width), Math.round(height)];
    });
  const text = await page.locator('#document-content p').boundingBox();
  const width = Math.round(text?.width ?? 0);
  await expect.poll(() => sizeOf('a')).toEqual([width, Math.round(width / 3)]);
  await expect.poll(() => sizeOf('b')).toEqual([150, 50]);
});

test('a long table goes on as far as the reader scrolls, and is found there again', async () => {
  const rows = Array.from({ length: 6000 }, (_, index) => `row ${index}\n`);
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n',
      'long.csv': `name\n${rows.join('')}`,
      'long.jsonl': '{}\n'.repeat(101),
    },
  });
  const content = page.locator('#document-content');
  await page.click('[data-tree-path="long.csv"]');
  await expect
    .poll(async () => {
      await content.evaluate((element) => element.scrollTo(0, element.scrollHeight));
      return page.locator('td').count();
    })
    .toBe(6000);
  const place = await content.evaluate(({ scrollTop }) => scrollTop);
  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1');
  await page.click('#history-back');
  await expect.poll(() => content.evaluate(({ scrollTop }) => scrollTop)).toBe(place);

  await page.click('[data-tree-path="long.jsonl"]');
  await page.press('text="Show next 1"', 'Enter');
  await page.waitForSelector('.ndjson-record-summary:focus:has-text("Record 101")');
});

test('what somebody opened in a file stays open while that grows', async () => {
  const log = '{"request":{"headers":["a","b"]}}\n'.repeat(150);
  const settings = { editor: { font: { size: 12 } }, theme: 'dark' };
  const { page, write } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n',
      'log.jsonl': log,
      'log.txt': 'Started\n',
      'settings.json': JSON.stringify(settings),
    },
  });
  const content = page.locator('#document-content');
  const place = () => content.evaluate(({ scrollTop }) => scrollTop);
  await page.click('[data-tree-path="log.jsonl"]');
  await page.click('.ndjson-show-more');
  const record = page.locator('.ndjson-record:has-text("Line 120")');
  await record.locator('summary').first().click();
  await record.locator('summary:has-text("request")').click();
  await record.locator('summary:has-text("headers")').press('Enter');
  await record.locator('.json-tree-value:text-is(\'"b"\')').waitFor();
  const before = await place();
  await write('log.jsonl', `${log}{"new":true}\n`);
  await page.waitForSelector('.ndjson-overview:has-text("151")');
  await record.locator('.json-tree-value:text-is(\'"b"\')').waitFor();
  await page.waitForSelector('.json-tree-summary:focus:has-text("headers")');
  await expect.poll(place).toBe(before);

  await page.click('[data-tree-path="settings.json"]');
  await page.click('summary:has-text("editor")');
  await write('settings.json', JSON.stringify({ about: {}, ...settings }));
  await page.waitForSelector('summary:has-text("about")');
  await page.waitForSelector('summary:has-text("font")');

  await page.click('[data-tree-path="log.txt"]');
  await page.dblclick('code:has-text("Started")');
  const selected = () => page.evaluate(() => String(getSelection()));
  const word = await selected();
  await write('log.txt', 'Started\nStopped\n');
  await page.waitForSelector('code:has-text("Stopped")');
  expect([word, await selected()]).toEqual(['Started', 'Started']);
});

test('files that are long, wide or deep beyond measure are read and found', async () => {
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n',
      'wide.csv': `${','.repeat(400)}last\n`.repeat(600),
      'long.txt': Array.from({ length: 3000 }, (_, index) => `line ${index}\n`).join(''),
      'deep.json': `${'['.repeat(10_000)}"core"${']'.repeat(10_000)}`,
    },
  });
  await page.click('[data-tree-path="wide.csv"]');
  await page.waitForSelector('td:text-is("last")');
  // Some screens of rows, and not hundreds of them.
  expect(await page.locator('td').count()).toBeLessThan(100_000);
  await page.click('[data-tree-path="deep.json"]');
  await page.waitForSelector('.json-tree-meta:text-is("Array(1)")');
  await page.keyboard.press('Control+f');
  await page.fill('#document-search-input', 'core');
  await page.waitForSelector('#document-search-count:text-is("1 / 1")');

  await page.click('[data-tree-path="long.txt"]');
  await page.waitForSelector('#document-content code:has-text("line 1")');
  await page.fill('#document-search-input', 'line 2700');
  const share = () =>
    page
      .locator('#document-content')
      .evaluate(({ scrollTop, scrollHeight }) => scrollTop / scrollHeight);
  await expect.poll(share).toBeCloseTo(0.9, 1);
});

test('diagrams, charts and datasets are drawn', async () => {
  const { page } = await openWorkbench({
    files: {
      'sales.csv': 'date,orders\n2026-01-01,3\n2026-01-02,5\n',
      'sales.dataset.json': JSON.stringify(SALES_MANIFEST),
      'README.md': [
        '<Chart dataset="sales.dataset.json" series="orders" />',
        '```mermaid\nflowchart LR\n  A[Write] --> B[Publish]\n```',
        '<Chart type="bar" series="visits">\nmonth,visits\nJan,10\nFeb,30\n</Chart>',
      ].join('\n\n'),
    },
  });
  await page.waitForSelector('.mermaid-diagram-canvas svg:has-text("Publish")');
  await page.waitForFunction(() => document.querySelectorAll('.mdx-chart svg').length === 2);

  await page.route('**/mermaid-renderer.bundle.js*', (route) => route.abort(), { times: 1 });
  await page.reload();
  await page.waitForSelector('[data-mermaid-state="error"]');
  await page.click('#theme-toggle');
  await page.waitForSelector('.mermaid-diagram-canvas svg:has-text("Publish")');
});

test('the readings of a chart go when it is scrolled away, in Live mode too', async () => {
  const chart = '<Chart type="bar" series="visits">\nmonth,visits\nJan,10\n</Chart>\n\n';
  const { page } = await openWorkbench({ files: { 'README.md': chart + 'Text.\n\n'.repeat(60) } });
  await page.click('#mode-live');
  await page.hover('.cm-content .mdx-chart-x-hit-target');
  await page.waitForSelector('.chart-tooltip:visible');
  await page.mouse.wheel(0, 300);
  await page.waitForSelector('.chart-tooltip', { state: 'hidden' });
});

test('newer data is shown in Preview and Live, and leaves all else as it is', async () => {
  const { page, write } = await openWorkbench({
    files: {
      'sales.csv': 'date,orders\n2026-01-01,3\n',
      'sales.dataset.json': JSON.stringify(SALES_MANIFEST),
      'README.md': [
        '<DataTable dataset="sales.dataset.json" search="true" />',
        '<DataTable search="true">\nname\nAnna\nBen\n</DataTable>',
      ].join('\n\n'),
    },
  });
  await page.waitForSelector('#document-content td:text-is("3")');
  const filter = page.locator('#document-content [data-table-search]').last();
  await filter.pressSequentially('An');
  await write('sales.csv', 'date,orders\n2026-01-01,4\n');
  await page.waitForSelector('#document-content td:text-is("4")');
  await page.keyboard.type('na');
  expect(await filter.inputValue()).toBe('Anna');
  await page.locator('td:text-is("Ben")').waitFor({ state: 'hidden' });

  await page.click('#mode-live');
  await page.waitForSelector('.cm-content td:text-is("4")');
  await write('sales.csv', 'date,orders\n2026-01-01,5\n');
  await page.waitForSelector('.cm-content td:text-is("5")');
});

test('the page speaks the reader’s language', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': 'text\n\n- שלום\n  > > שלום\n' },
    context: { locale: 'zh-CN' },
  });
  await expect.poll(() => page.locator('#sidebar-tab-all').textContent()).toBe('全部');
  await expect
    .poll(() => page.locator('.source-line-button').first().getAttribute('title'))
    .toBe('选择第 1 行');
  // And the document's own, from whichever side it is read.
  const sides = page.locator('.source-block-content');
  expect(
    await sides.evaluateAll((blocks) => blocks.map((block) => getComputedStyle(block).direction)),
  ).toEqual(['ltr', 'rtl']);
});

test('code runs from the left, also in a list that runs from the right', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '- שלום\n\n  ```css\n  a {}\n  ```\n' },
  });
  const code = page.locator('#document-content pre');
  expect(await code.evaluate((element) => getComputedStyle(element).direction)).toBe('ltr');
  const number = await page.locator('.source-line-button[data-source-line="4"]').boundingBox();
  expect(number?.x).toBeLessThan((await code.boundingBox())?.x ?? 0);
});

test('an HTML page that follows the system has more than white words in the dark theme', async () => {
  const { page } = await openWorkbench({
    files: { 'page.html': '<meta name="color-scheme" content="light dark"><p>words' },
    address: '/?file=page.html',
    context: { colorScheme: 'dark' },
  });
  await page.click('#theme-toggle');
  const frame = page.locator('iframe');
  const words = frame.contentFrame().locator('p');
  await words.waitFor();
  const withWords = await frame.screenshot();
  await words.evaluate((element) => element.replaceChildren());
  expect(withWords.equals(await frame.screenshot())).toBe(false);
});
