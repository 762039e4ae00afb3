import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { randomFrom } from './random-steps.js';
import { openWorkbench } from './workbench.js';

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="600" height="400"></svg>';

/** Pictures come only when the function is called. */
async function holdPictures(page: Page): Promise<() => void> {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.unrouteAll();
  await page.route('**/raw?*', async (route) => {
    await isReleased;
    await route.continue();
  });
  return release;
}

/** How far something stands below the upper edge of the document or the editor. */
async function distance(page: Page, text: string, surface = '#document-content'): Promise<number> {
  const [place, edge] = await Promise.all([
    page.locator(surface).getByText(text, { exact: true }).boundingBox(),
    page.locator(surface).boundingBox(),
  ]);
  return (place?.y ?? NaN) - (edge?.y ?? NaN);
}

test('a picture that is written after its document comes by itself', async () => {
  const { page, write } = await openWorkbench({
    files: { 'README.md': 'The chart:\n\n![A](a.svg)\n' },
  });
  await page.waitForSelector('.tessen-image-error');
  await write('a.svg', PICTURE);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.waitForSelector('.tessen-image-error', { state: 'detached' });
  expect(await page.$eval('#document-content img', (image) => image.clientHeight)).toBeGreaterThan(
    10,
  );
});

test('a picture that is drawn anew while it is out of sight is the new one for who comes to it', async () => {
  const { page, write } = await openWorkbench({
    files: { 'a.svg': PICTURE, 'README.md': `${'Words\n\n'.repeat(200)}![A](a.svg)\n` },
  });
  const picture = page.locator('#document-content img');
  const width = () => picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
  await expect.poll(width).toBe(600);
  await write('a.svg', PICTURE.replace('600', '300'));
  await picture.scrollIntoViewIfNeeded();
  await expect.poll(width).toBe(300);
});

test('a reader who is led below late pictures arrives there', async () => {
  const pictures = '![A](a.svg)\n\n'.repeat(3);
  const { page, origin } = await openWorkbench({
    files: { 'a.svg': PICTURE, 'README.md': `[go](#here)\n\n${pictures}## Here\n\n${pictures}` },
  });
  const ways = [
    { address: '#here' },
    { address: '#L9' },
    { click: '#document-content a' },
    { click: '.outline-link' },
  ];
  for (const { address = '', click } of ways) {
    await page.goto('about:blank');
    const release = await holdPictures(page);
    await page.goto(`${origin}/?file=README.md${address}`, { waitUntil: 'commit' });
    await page.waitForSelector('#here');
    if (click) await page.click(click);
    release();
    await page.waitForFunction(() => [...document.images].every(({ complete }) => complete));
    await expect.poll(async () => Math.abs((await distance(page, 'Here')) - 20)).toBeLessThan(10);
  }
});

test('a link to the top leads there in the source, too', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': `# Top\n\n${'Words.\n\n'.repeat(99)}[up](#top)\n` },
  });
  await page.click('#mode-source');
  await page.locator('#document-content a').scrollIntoViewIfNeeded();
  await page.waitForSelector('.cm-line:has-text("up")');
  await page.click('#document-content a');
  const editor = page.locator('.cm-scroller');
  await expect.poll(() => editor.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
});

test('Live mode begins with what was read or linked, below previews that were never drawn', async () => {
  const chart = '<Chart type="line" series="visits">\nmonth,visits\nJan,10\nFeb,30\n</Chart>\n\n';
  const parts = Array.from(
    { length: 9 },
    (_, index) => `Part ${index}.\n\n${'Some words.\n\n'.repeat(4)}![A](a.svg)\n\n${chart}`,
  );
  const line = parts.slice(0, 6).join('').split('\n').length;
  const { page } = await openWorkbench({
    files: { 'a.svg': PICTURE, 'README.md': parts.join('') },
    address: `/?file=README.md#L${line}`,
  });
  const isAtTop = (surface: string) =>
    expect.poll(async () => Math.abs(await distance(page, 'Part 6.', surface))).toBeLessThan(30);
  await isAtTop('#document-content');
  await page.click('#mode-live');
  await isAtTop('.cm-scroller');
  await page.goto('about:blank');
  await page.goBack();
  await isAtTop('.cm-scroller');

  // Something above gets its height right before the mode changes.
  const release = await holdPictures(page);
  await page.reload({ waitUntil: 'commit' });
  await isAtTop('.cm-scroller');
  await page.click('#mode-preview');
  await isAtTop('#document-content');
  await page.evaluate(() => {
    document
      .querySelector<HTMLElement>('#document-content p')
      ?.style.setProperty('height', '999px');
    document.querySelector<HTMLElement>('#mode-live')?.click();
  });
  release();
  await isAtTop('.cm-scroller');
});

test('a line that a document was opened at has its tools beside it, in every mode', async () => {
  const rows = '| a |\n'.repeat(100);
  const { page, origin } = await openWorkbench({
    files: { 'README.md': `| a |\n| --- |\n${rows}\n${'Text.\n\n'.repeat(100)}` },
  });
  for (const line of [70, 302]) {
    await page.goto('about:blank');
    await page.goto(`${origin}/?file=README.md#L${line}`);
    for (const mode of ['preview', 'source', 'live']) {
      await page.click(`#mode-${mode}`);
      await page.waitForSelector('#selection-popover', { state: 'visible' });
    }
  }
});

const paragraphs = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${name} ${index}.\n\n`).join('');

test('what is read stays in sight when the file grows above it, in every mode', async () => {
  let text = paragraphs('Old', 100);
  const { page, write } = await openWorkbench({ files: { 'README.md': text } });
  const inPreview = () => distance(page, 'Old 50.');
  const inEditor = () => distance(page, 'Old 50.', '.cm-scroller');
  const places = { preview: [inPreview], source: [inPreview, inEditor], live: [inEditor] };

  await page.getByText('Old 50.').evaluate((element) => element.scrollIntoView());
  for (const [mode, distances] of Object.entries(places)) {
    await page.click(`#mode-${mode}`);
    for (const place of distances) await expect.poll(place).toBeLessThan(60);
    const before = await Promise.all(distances.map((place) => place()));
    text = `In ${mode}.\n\n${paragraphs('New', 25)}${text}In ${mode}.\n\n`;
    await write('README.md', text);
    await page.waitForSelector(`p:text-is("In ${mode}.")`, { state: 'attached' });
    for (const [index, place] of distances.entries()) {
      await expect
        .poll(async () => Math.abs((await place()) - (before[index] ?? 0)))
        .toBeLessThan(3);
    }
  }
});

test('whoever reads on in Live mode goes on there in the preview', async () => {
  const { page } = await openWorkbench({ files: { 'README.md': paragraphs('Part', 300) } });
  await page.click('#mode-live');
  const editor = page.locator('.cm-scroller');
  await editor.evaluate((element) => element.scrollTo(0, element.scrollHeight / 2));
  const firstInSight = () =>
    editor.evaluate((element) => {
      const { top } = element.getBoundingClientRect();
      const lines = Array.from(element.querySelectorAll('.cm-line'));
      const first = lines.find(
        (line) => line.textContent && line.getBoundingClientRect().top >= top,
      );
      return first?.textContent ?? '';
    });
  await expect.poll(firstInSight).toMatch(/1\d\d/);
  const text = await firstInSight();
  await page.click('#mode-preview');
  await expect.poll(async () => Math.abs(await distance(page, text))).toBeLessThan(100);
});

test.each([
  ['the preview', '#mode-preview', '#document-content'],
  ['Live mode', '#mode-live', '.cm-scroller'],
])('a page that its browser threw away comes back where it was, in %s', async (_, mode, pane) => {
  const { page } = await openWorkbench({ files: { 'README.md': paragraphs('Part', 300) } });
  // All that such a page hears is that nobody looks at it any more.
  await page.addInitScript(() => {
    window.addEventListener('pagehide', (event) => event.stopImmediatePropagation());
    Object.defineProperty(document, 'hidden', { value: true });
  });
  const leave = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.reload();
  await page.click(mode);
  const scrolled = () => page.locator(pane).evaluate((element) => element.scrollTop);
  await page.locator(pane).evaluate((element) => element.scrollTo(0, 4000));
  await expect.poll(scrolled).toBeGreaterThan(3900);
  await leave();
  await page.goto('about:blank');
  // Other windows store their own places there.
  await page.addInitScript(() => localStorage.removeItem('tessen-workbench-sessions'));
  // Who looks for a tab among others leaves some before they are there.
  await page.route('**/api/document?*', async (route) => {
    await page.waitForSelector('[data-tree-path]', { state: 'attached' });
    await leave();
    await route.continue();
  });
  await page.goBack();
  await expect.poll(scrolled).toBeGreaterThan(3900);
});

test('what is read stays in sight when the room for it changes', async () => {
  const words = 'Words that take more lines in a narrow window. '.repeat(12);
  const { page } = await openWorkbench({
    files: { 'README.md': `## Begin\n\n${`${words}\n\n`.repeat(30)}Here.\n\n${words.repeat(30)}` },
  });
  await page.getByText('Here.').evaluate((element) => element.scrollIntoView());
  const before = await distance(page, 'Here.');
  const isKept = () => expect.poll(() => distance(page, 'Here.')).toBeCloseTo(before, -1);
  await page.setViewportSize({ width: 1000, height: 700 });
  await isKept();
  await page.click('#document-outline-toggle');
  await isKept();
});

test('what is read stays in sight when the browser zooms', async () => {
  const words = 'Words that take more lines in larger letters. '.repeat(12);
  const { page } = await openWorkbench({
    files: { 'README.md': `${`${words}\n\n`.repeat(60)}Here.\n\n${words.repeat(60)}` },
  });
  await page.getByText('Here.').evaluate((element) => element.scrollIntoView());
  const before = await distance(page, 'Here.');
  // No test can press the browser's own keys.
  for (const factor of [1.25, 0.8, 1]) {
    await page.evaluate((zoom) => {
      Object.defineProperty(window, 'devicePixelRatio', { value: zoom, configurable: true });
      document.documentElement.style.zoom = String(zoom);
      window.dispatchEvent(new Event('resize'));
    }, factor);
    await expect.poll(() => distance(page, 'Here.')).toBeCloseTo(before, -1);
  }
});

test('what is read of a JSON file stays in sight when it is emptied and written with more keys', async () => {
  const parts = (name: string, count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_, index) => [`${name} ${index}`, {}]));
  const { page, write } = await openWorkbench({
    files: { 'README.md': '', 'a.json': JSON.stringify(parts('Old', 1000)) },
    address: '/?file=a.json',
  });
  const place = () => distance(page, 'Old 450:');
  await page.getByText('Old 450:').evaluate((element) => element.scrollIntoView());
  const before = await place();
  const isInPlace = () =>
    expect.poll(async () => Math.abs((await place()) - before)).toBeLessThan(3);
  await write('a.json', JSON.stringify({ ...parts('New', 200), ...parts('Old', 1000) }));
  await page.waitForSelector('text=New 2:', { state: 'attached' });
  await isInPlace();
  await write('a.json', '');
  await page.waitForSelector('.file-preview-code');
  await write('a.json', JSON.stringify(parts('Old', 1000)));
  await page.waitForSelector('text=Old 2:', { state: 'attached' });
  await isInPlace();
});

const columns = (values: readonly string[]) => values.concat(Array(12).fill('some more words'));
const tableRow = (text: string) => `| ${columns([text]).join(' | ')} |`;
const tableHead = [tableRow('Name'), `|${' --- |'.repeat(13)}`];

test.each([
  {
    file: 'wide.md',
    head: ['# Table', '', ...tableHead],
    lineOf: tableRow,
    scrolled: '.table-scroll',
  },
  { file: 'small.csv', head: ['name,words'], lineOf: (text: string) => `${text},some words` },
  {
    file: 'large.csv',
    head: [columns(['name']).join()],
    lineOf: (text: string) => columns([text, '"two\nlines"']).join(),
  },
  { file: 'a.log', head: ['Start', ''], lineOf: (text: string) => `${text}\n` },
])('what is read in $file stays in sight, whatever is written around it', async (kind) => {
  const { file, head, lineOf, scrolled = '#document-content' } = kind;
  const random = randomFrom(7);
  const below = (count: number) => Math.floor(random() * count);
  let items = Array.from({ length: 900 }, (_, index) => `item ${index}.`);
  const text = () => `${[...head, ...items.map(lineOf)].join('\n')}\n`;
  const { page, write } = await openWorkbench({
    files: { 'README.md': '', [file]: text() },
    address: `/?file=${file}`,
  });
  /** Where a text stands beside what scrolls; null as long as it does not. */
  const place = (wanted: string) =>
    page.evaluate(
      ([name = '', part = '']) => {
        const texts = document.createTreeWalker(
          document.querySelector('#document-content') ?? document,
          NodeFilter.SHOW_TEXT,
        );
        for (let node = texts.nextNode(); node; node = texts.nextNode()) {
          const start = node.textContent?.indexOf(name) ?? -1;
          if (start < 0) continue;
          const range = new Range();
          range.setStart(node, start);
          range.setEnd(node, start + 1);
          const { left, top } = range.getBoundingClientRect();
          const edge = document.querySelector(part)?.getBoundingClientRect().left ?? NaN;
          return { left: left - edge, top };
        }
        return null;
      },
      [wanted, scrolled],
    );

  await expect.poll(() => place('item 0.')).not.toBeNull();
  for (const step of [1, 2, 3]) {
    await page.$eval(scrolled, (element, top) => element.scrollTo(300, top), step * 3000);
    await page.waitForTimeout(100);
  }
  const { y = 0, height = 0 } = (await page.locator(scrolled).boundingBox()) ?? {};
  // The first item below the middle; what is not in the page yet stands below, too.
  let [first, end] = [0, items.length];
  while (first < end) {
    const middle = Math.floor((first + end) / 2);
    const { top = Infinity } = (await place(items[middle] ?? '')) ?? {};
    if (top > y + height / 2) end = middle;
    else first = middle + 1;
  }
  const name = items[first] ?? '';
  const before = await place(name);
  for (let round = 0; round < 8; round += 1) {
    const at = items.indexOf(name);
    const [above, near, rest] = [
      items.slice(0, at - 40),
      items.slice(at - 40, at + 40),
      items.slice(at + 40),
    ];
    for (const part of [above, rest]) {
      const added = Array.from({ length: below(5) }, (_, index) => `new ${round}-${index}.`);
      part.splice(below(part.length), below(4), ...added);
    }
    near[41] = `round ${round}.`;
    items = [...above, ...near, ...rest];
    if (round === 4) {
      // Many programs empty a file before they write it.
      await write(file, '');
      await expect.poll(() => place(name)).toBeNull();
    }
    await write(file, text());
    await expect.poll(() => place(`round ${round}.`)).not.toBeNull();
    await expect
      .poll(async () => {
        const now = await place(name);
        if (!now || !before) return NaN;
        return Math.max(Math.abs(now.left - before.left), Math.abs(now.top - before.top));
      })
      .toBeLessThan(3);
  }
});

test('line numbers stand beside their lines, whatever the heights become', async () => {
  const people = Array.from({ length: 120 }, (_, index) => `| Person ${index} |`).join('\n');
  const { page } = await openWorkbench({
    files: {
      'README.md': `- one ![A](a.svg)\n- two\n\n| Name |\n| --- |\n${people}\n`,
      'a.svg': PICTURE,
      'long.md': `${'\n'.repeat(2000)}A text\nof two lines.\n`,
    },
    context: { viewport: { width: 720, height: 900 } },
  });
  const number = (line: number) => page.locator(`[data-source-line="${line}"]`);
  const distanceFromNumber = async (text: string, line: number) => {
    const [place, button] = await Promise.all([
      page.locator('#document-content').getByText(text, { exact: true }).boundingBox(),
      number(line).boundingBox(),
    ]);
    return Math.abs((place?.y ?? NaN) - (button?.y ?? NaN));
  };
  await page.waitForFunction(() => [...document.images].every(({ complete }) => complete));
  await expect.poll(() => distanceFromNumber('two', 2)).toBeLessThan(12);

  await page.fill('[data-table-search]', 'person 11');
  await expect.poll(() => distanceFromNumber('Person 11', 17)).toBeLessThan(12);
  await expect.poll(() => distanceFromNumber('Person 110', 116)).toBeLessThan(12);
  await expect.poll(() => number(6).isVisible()).toBe(false);

  // A long number is whole in a narrow window, too.
  await page.click('[data-tree-path="long.md"]');
  const place = await page.getByText('2001–2002').boundingBox();
  const pane = await page.locator('#document-content').boundingBox();
  expect(place?.x).toBeGreaterThanOrEqual(pane?.x ?? NaN);
});

test('the keyboard goes on from where the reader is', async () => {
  const links = (name: string) => `See [${name}](b.md).\n\n`.repeat(40);
  const first = `[Go](#here)\n\n${links('before')}## Here\n\n[Next](b.md)\n\n${links('after')}`;
  const readme = `${first}A harbour and [its wall](b.md).\n`;
  const { page, write } = await openWorkbench({ files: { 'README.md': readme, 'b.md': '# B\n' } });
  const hasFocus = (name: string) =>
    page.waitForFunction((text) => document.activeElement?.textContent === text, name);
  const scrollTop = () => page.locator('#document-content').evaluate((pane) => pane.scrollTop);
  await page.keyboard.press('PageDown');
  await expect.poll(scrollTop).toBeGreaterThan(100);
  await page.keyboard.press('Home');
  await expect.poll(scrollTop).toBe(0);

  await page.click('#document-content >> text=Go');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await hasFocus('Next');
  await page.keyboard.press('Control+f');
  await page.keyboard.type('harbour');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await hasFocus('its wall');
  await page.click('.outline-link');
  await page.keyboard.press('Tab');
  // The line has another number then.
  await write('README.md', `New.\n\n${readme}`);
  await page.waitForSelector('#document-content:focus >> text="New."');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  for (const action of ['Copy content', 'Add to context', 'Next']) {
    await page.keyboard.press('Tab');
    await hasFocus(action);
  }
  // The other line numbers are no stops on the way.
  for (const [key, name] of [
    ['Tab', 'after'],
    ['Shift+Tab', 'Next'],
    ['Shift+Tab', '87'],
    ['ArrowDown', '89'],
    ['Tab', 'after'],
    ['Shift+Tab', '89'],
    ['ArrowUp', '87'],
  ] as const) {
    await page.keyboard.press(key);
    await hasFocus(name);
  }

  await page.click('#mode-live');
  await page.waitForSelector('.cm-content:focus');
  await page.keyboard.press('Control+p');
  await page.keyboard.press('End');
  await expect.poll(scrollTop).toBeGreaterThan(2000);

  // Behind the last link, too, the way leads on.
  await page.click('#mode-preview');
  await page.click('[data-tree-path="b.md"]');
  await page.click('#document-content h1');
  await page.keyboard.press('Tab');
  await hasFocus('1');
  // Both keys may come before the next frame.
  await page.evaluate(() => {
    const focused = () => document.querySelector<HTMLElement>(':focus');
    focused()?.click();
    focused()?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }));
  });
  await hasFocus('Copy content');
  await page.keyboard.press('Tab');
  await hasFocus('Add to context');
  await page.keyboard.press('Tab');
  const left = () => document.activeElement?.closest('.selection-popover, .document-content');
  expect(await page.evaluate(left)).toBeNull();
});

test('the keyboard stays where the reader is, whatever was read before', async () => {
  const links = (name: string) => `See [${name}](b.md).\n\n`.repeat(60);
  const { page } = await openWorkbench({
    files: { 'README.md': links('one'), 'b.md': links('two') },
  });
  const content = page.locator('#document-content');
  const scrollTop = () => content.evaluate((pane) => pane.scrollTop);
  await page.click('#mode-live');
  await page.locator('.cm-scroller').evaluate((pane) => pane.scrollTo(0, 900));
  await page.click('#mode-preview');
  await page.click('[data-tree-path="b.md"]');
  await content.getByText('two').first().waitFor();
  await content.focus();
  await page.keyboard.press('End');
  await expect.poll(scrollTop).toBeGreaterThan(900);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await page.waitForFunction(() => document.activeElement?.textContent === 'two');
  expect(await scrollTop()).toBeGreaterThan(900);
});
