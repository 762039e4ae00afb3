import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

/** A real picture; the browser makes it. */
async function picture(page: Page, width: number, height: number): Promise<string> {
  return page.evaluate(
    ([w = 1, h = 1]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width: w, height: h });
      const context = canvas.getContext('2d');
      if (context) {
        context.fillStyle = '#3a7';
        context.fillRect(0, 0, w, h);
      }
      return canvas.toDataURL('image/png');
    },
    [width, height],
  );
}

/** Pastes into the editor as the browser does: text, or a picture by its address. */
async function paste(page: Page, content: { readonly text?: string; readonly image?: string }) {
  await page.evaluate(async ({ text, image }) => {
    const clipboardData = new DataTransfer();
    if (text) clipboardData.setData('text/plain', text);
    if (image) {
      const bytes = await (await fetch(image)).blob();
      clipboardData.items.add(new File([bytes], 'image.png', { type: 'image/png' }));
    }
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector('.cm-content')?.dispatchEvent(event);
  }, content);
}

/** Drags a file from a folder into the middle of something. */
async function dropFile(page: Page, file: string, selector: string): Promise<void> {
  const {
    x = 0,
    y = 0,
    width = 0,
    height = 0,
  } = (await page.locator(selector).boundingBox()) ?? {};
  const session = await page.context().newCDPSession(page);
  const place = { x: x + width / 2, y: y + height / 2 };
  const data = { items: [], files: [file], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...place, data });
  }
}

const FILES = {
  'README.md': '# Notes\n\nThe harbour.\n\nAnother Harbour, **har**bour.\n\n',
  'docs/guide.md': '# The [new] guide\n\nText.\n',
  'data.json': JSON.stringify(Array.from({ length: 700 }, (_, id) => ({ id, in: ['harbour'] }))),
};

test('what is pasted becomes a picture or a link', async () => {
  const { page, root, origin } = await openWorkbench({ files: FILES });
  const lastLine = async () => {
    const text = await readFile(path.join(root, 'README.md'), 'utf8');
    return text.split('\n').at(-1);
  };
  await page.click('#mode-source');
  await page.click('.cm-line >> nth=6');
  const guide = String.raw`[The \[new\] guide](./docs/guide.md`;
  for (const [text, written] of [
    ['docs/guide.md#setup', `${guide}#setup)`],
    [`${origin}/?repo=notes&file=docs/guide.md`, `${guide})`],
    ['Read no-such-guide.md', 'Read no-such-guide.md'],
  ] as const) {
    await paste(page, { text });
    await expect.poll(lastLine).toBe(written);
    await page.keyboard.press('Enter');
  }

  await page.keyboard.type('right');
  await page.keyboard.press('Enter');
  await page.keyboard.type('here');
  await page.keyboard.press('Shift+ArrowUp');
  await page.keyboard.press('Shift+Home');
  await paste(page, { text: 'https://example.org/a' });
  await page.waitForSelector('#app-dialog:not([hidden])');
  await expect.poll(() => page.inputValue('[data-dialog-field="title"]')).toBe('right here');
  await page.keyboard.press('Enter');
  await expect.poll(lastLine).toBe('[right here](https://example.org/a)');

  await paste(page, { image: await picture(page, 1200, 300) });
  const image = page.locator('#document-content [data-tessen-image]');
  await expect
    .poll(() => image.evaluate((element: HTMLImageElement) => element.naturalWidth))
    .toBe(1200);

  const [stored = ''] = await readdir(path.join(root, '_assets'));
  const file = path.join(root, '_assets', stored);
  // Beside the text a browser would open the picture.
  await dropFile(page, file, '#workspace-sidebar');
  await dropFile(page, file, '.cm-line:has-text("The harbour.")');
  await expect.poll(() => image.count()).toBe(2);
  expect(page.context().pages()).toEqual([page]);
});

test('finds what is shown, in every mode and where nobody has read yet', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const count = () => page.textContent('#document-search-count');
  await page.keyboard.press('Control+f');
  await page.fill('#document-search-input', 'harbour');
  await expect.poll(count).toBe('1 / 3');
  await page.keyboard.press('Shift+Enter');
  await expect.poll(count).toBe('3 / 3');

  await page.click('#mode-source');
  // The third match is split by its markup there.
  await expect.poll(count).toBe('1 / 2');
  await page.keyboard.press('Control+Home');
  await page.keyboard.type('Harbour');
  await expect.poll(count).toBe('1 / 3');
  await page.keyboard.press('Control+f');
  // Nothing that is typed now goes into the document.
  await page.keyboard.type('another');
  await page.keyboard.press('Escape');
  await page.keyboard.type('Found');
  await page.waitForSelector('.cm-line:has-text("Found Harbour")');

  await page.click('[data-tree-path="data.json"]');
  await page.waitForSelector('.json-tree-node');
  await page.keyboard.press('Control+f');
  await page.keyboard.type('harbour');
  await expect.poll(count).toBe('1 / 700');
  await page.click('#document-search-previous');
  await page.locator('.json-tree-value.is-string >> nth=-1').waitFor();
});

test('a search for what is not there leaves the reader where they are', async () => {
  const lines = Array.from({ length: 200 }, (_, index) => `Line ${index}.\n`);
  const { page, write } = await openWorkbench({ files: { 'README.md': lines.join('\n') } });
  for (const [mode, text] of [
    ['preview', '#document-content'],
    ['live', '.cm-scroller'],
  ] as const) {
    await page.click(`#mode-${mode}`);
    const scroller = page.locator(text);
    await scroller.evaluate((pane) => pane.scrollTo(0, 2000));
    await page.keyboard.press('Control+f');
    // Its first letters are found at the top.
    await page.keyboard.type('lima');
    await page.waitForSelector('#document-search.has-no-results');
    await page.keyboard.press('Escape');
    await page.waitForSelector('#document-search', { state: 'hidden' });
    await expect.poll(() => scroller.evaluate((pane) => pane.scrollTop)).toBeGreaterThan(1900);

    // What is saved meanwhile changes nothing of that.
    await page.keyboard.press('Control+f');
    await page.keyboard.type('lin');
    await page.waitForSelector('#document-search-count:text-is("1 / 200")');
    await write('README.md', `Seen in ${mode}.\n\n${lines.join('\n')}`);
    await page.locator(text).getByText(`Seen in ${mode}.`).waitFor();
    await page.keyboard.type('k');
    await expect.poll(() => scroller.evaluate((pane) => pane.scrollTop)).toBeGreaterThan(1900);
    await page.keyboard.press('Escape');

    // Nor does it lead back from where they have gone since.
    await page.keyboard.press('Control+f');
    await page.keyboard.type('lin');
    await page.waitForSelector('#document-search-count:text-is("1 / 200")');
    await scroller.hover();
    await page.mouse.wheel(0, 500);
    await expect.poll(() => scroller.evaluate((pane) => pane.scrollTop)).toBeGreaterThan(400);
    await page.keyboard.type('k');
    await page.waitForSelector('#document-search.has-no-results');
    await page.keyboard.press('Escape');
    await page.waitForSelector('#document-search', { state: 'hidden' });
    expect(await scroller.evaluate((pane) => pane.scrollTop)).toBeLessThan(1000);
  }
});

test('Live mode shows what was found also in a wide table and a long component', async () => {
  const cells = Array.from({ length: 20 }, (_, index) => `column-number-${index}`).join(' | ');
  const rows = Array.from({ length: 60 }, () => `| ${cells} | |`);
  const events = Array.from({ length: 60 }, (_, index) => `2026-01-01,Event ${index}`);
  const table = [`| ${cells} | [a](harbour.md) |`, `|${' --- |'.repeat(21)}`, ...rows];
  const timeline = ['<Timeline>', 'date,title', ...events, '2026-01-02,Harbour', '</Timeline>'];
  const text = [...table, `| ${cells} | harbour |`, '', ...timeline].join('\n');
  const { page } = await openWorkbench({ files: { 'README.md': text } });
  await page.click('#mode-live');
  await page.waitForSelector('.cm-live-table');
  await page.keyboard.press('Control+f');
  await page.keyboard.type('harbour');
  for (const place of ['TD', 'STRONG']) {
    await page.keyboard.press('Enter');
    await page.waitForFunction((name) => {
      const [active] = CSS.highlights.get('tessen-document-search-active') ?? [];
      const element = active?.startContainer.parentElement;
      const { x = 0, y = 0, width = 0 } = element?.getBoundingClientRect() ?? {};
      const seen = document.elementFromPoint(x + width / 2, y + 9);
      return element?.nodeName === name && element.contains(seen);
    }, place);
  }
});

test('source and preview scroll together, and selected lines go with their text', async () => {
  const sections = Array.from({ length: 60 }, (_, index) => `## Part ${index}\n\nText ${index}.\n`);
  const { page } = await openWorkbench({ files: { 'README.md': sections.join('\n') } });
  const isAtTop = (selector: string, container: string) =>
    page.waitForFunction(
      ([part = '', whole = '']) => {
        const [element, surface] = [document.querySelector(part), document.querySelector(whole)];
        if (!element || !surface) return false;
        const distance = element.getBoundingClientRect().top - surface.getBoundingClientRect().top;
        return distance > -30 && distance < 30;
      },
      [selector, container],
    );
  const heading = (line: number) => `[data-source-start="${line}"]`;
  const scroll = (selector: string, top: number) =>
    page.locator(selector).evaluate((element, by) => element.scrollBy(0, by), top);
  // What one side has moved on the other would else hide the next scroll there.
  const comeFromOtherSide = () =>
    page.evaluate(async () => {
      for (let frame = 0; frame < 10; frame += 1) await new Promise(requestAnimationFrame);
    });

  await page.locator(heading(81)).evaluate((element) => element.scrollIntoView());
  await page.click('#mode-source');
  await page.waitForSelector('.cm-line:has-text("Part 20")');
  await comeFromOtherSide();
  await scroll('.cm-scroller', 1e6);
  await page.waitForFunction(() => {
    const { scrollTop, clientHeight, scrollHeight } =
      document.querySelector('#document-content') ?? document.body;
    return scrollTop + clientHeight > scrollHeight - 2;
  });
  await comeFromOtherSide();
  await page.locator(heading(41)).evaluate((element) => element.scrollIntoView());
  await page.waitForSelector('.cm-line:has-text("Part 10")');

  await page.click('.cm-gutterElement:text-is("43")');
  await page.click('.cm-line:has-text("Part 10")');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => window.location.hash === '#L44');
  await page.click('#mode-live');
  await page.click('#mode-preview');
  await isAtTop(heading(41), '#document-content');
});

test('who scrolls the preview stays there, however late the source follows', async () => {
  const paragraph = 'Some words.\n'.repeat(40);
  const { page } = await openWorkbench({
    files: { 'README.md': `${paragraph}\n`.repeat(20) },
  });
  await page.click('#mode-source');
  await page.waitForSelector('.cm-line');
  const places = await page.evaluate(async () => {
    const preview = document.querySelector('#document-content') ?? document.body;
    const keepBusy = () => {
      for (const end = performance.now() + 150; performance.now() < end;);
    };
    preview.addEventListener('scroll', keepBusy);
    document.querySelector('.cm-scroller')?.addEventListener('scroll', keepBusy);
    const found: number[] = [];
    for (const place of [600, 1000, 1500, 700]) {
      preview.scrollTop = place;
      for (let frame = 0; frame < 15; frame += 1) await new Promise(requestAnimationFrame);
      found.push(preview.scrollTop);
    }
    return found;
  });
  expect(places).toEqual([600, 1000, 1500, 700]);
});

const RULES = { types: ['decision', 'note'], basicFields: ['owner', 'last_updated'] };

const pictureFile = (width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="100"></svg>`;

const TOOLBAR_FILES = {
  'docs/frontmatter-rules.json': JSON.stringify(RULES),
  'docs/guide.md': '# Guide\n\n## Setup\n\n| Next |\n| --- |\n| [plan](../plan.md) |\n',
  'a.svg': pictureFile(600),
  'plan.md': [
    '---\ntype: >\n  plan\nowner: ann\n---\n\n# Plan\n',
    'See [it](docs/guide.md#setup "Hint"), [bad](javascript:document.title=1) and more.\n',
    '![A](a.svg)\n\n![B](a.svg)\n![C](a.svg)\n',
    '',
  ].join('\n'),
};

test('a field keeps the lines of its value that no dialog shows', async () => {
  const { page, root } = await openWorkbench({
    files: { ...TOOLBAR_FILES, 'plan.md': '---\nabout: The harbour\n  is open\n---\n\n# Plan\n' },
    address: '/?file=plan.md',
  });
  await page.click('#mode-live');
  await page.click('.cm-live-frontmatter-value:has-text("harbour")');
  await page.click('[data-frontmatter-field-action="edit"]');
  await page.keyboard.type('In summer ');
  await expect
    .poll(() => readFile(path.join(root, 'plan.md'), 'utf8'))
    .toContain('about: In summer The harbour\n  is open\n');
});

test('a link opens the document that its address means, escapes and all', async () => {
  const { page } = await openWorkbench({
    files: { 'plan.md': '# Plan\n\nSee [both](R&amp;D.md).\n', 'R&D.md': '# Both\n' },
    address: '/?file=plan.md',
  });
  await page.click('#mode-live');
  await page.click('.cm-live-link-text:has-text("both")');
  await page.click('[data-link-action="open"]');
  await page.waitForFunction(() => window.location.search.includes('R%26D.md'));
});

test('toolbars change images, links and fields, each in its own line', async () => {
  const { page, root, write } = await openWorkbench({
    files: TOOLBAR_FILES,
    address: '/?file=plan.md',
  });
  const text = () => readFile(path.join(root, 'plan.md'), 'utf8');

  // In the preview, where a paragraph has several images, none of them has a toolbar.
  await page.click('#mode-source');
  await page.waitForSelector('.cm-line');
  await page.click('#document-content [data-tessen-image] >> nth=2');
  await expect.poll(() => page.isVisible('#image-popover')).toBe(false);
  await page.click('#document-content [data-tessen-image] >> nth=0');
  await page.click('[data-image-action="shrink"]');
  await expect
    .poll(() => page.getAttribute('#document-content [data-tessen-image]', 'width'))
    .toBe('640');

  await page.click('#mode-live');
  await page.click('.cm-live-block-preview [data-tessen-image] >> nth=0');
  await page.click('[data-image-action="caption"]');
  await page.waitForSelector('#app-dialog:not([hidden])');
  await page.keyboard.type('One');
  // The picture moves down while somebody writes about it.
  await write(
    'plan.md',
    (await text()).replace('# Plan', `# Plan\n\nNew. [Far](#${'far-'.repeat(60)})`),
  );
  await page.waitForSelector('.cm-line:has-text("New.")');
  await page.keyboard.press('Enter');
  await expect
    .poll(text)
    .toContain(
      '<img src="a.svg" alt="A" width="640" data-align="left" data-caption="One">\n\n![B]',
    );

  // With the focus, the line above shows its marks, and moves the link away from the press.
  await page.click('.cm-line:has-text("New.")', { position: { x: 5, y: 10 } });
  await page.locator('.cm-content').blur();
  await page.click('.cm-live-link-text:has-text("it")');
  await page.waitForSelector('.cm-focused');
  const distanceFromLink = () =>
    page.evaluate(() => {
      const [toolbar = 0, link = 0] = ['#link-popover', '.cm-live-link-text.is-selected'].map(
        (selector) => document.querySelector(selector)?.getBoundingClientRect().left,
      );
      return Math.abs(toolbar - link);
    });
  await page.keyboard.press('Control+b');
  await expect.poll(distanceFromLink).toBeLessThan(2);
  await page.click('[data-link-action="edit"]');
  await page.fill('[data-dialog-field="title"]', 'the [new] guide');
  // A wrong address is corrected where it was entered.
  await page.fill('[data-dialog-field="link"]', 'docs/no.md');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#app-dialog-message:has-text("not available")');
  await page.keyboard.press('Control+a');
  await page.keyboard.type('docs/guide.md#setup');
  await page.keyboard.press('Enter');
  await expect
    .poll(text)
    .toContain(String.raw`See [the \[new\] guide](docs/guide.md#setup "Hint"), [bad]`);
  const isToastHit = await page.locator('#copy-toast').evaluate((toast) => {
    const { left, top, width, height } = toast.getBoundingClientRect();
    return document.elementFromPoint(left + width / 2, top + height / 2) === toast;
  });
  expect([await page.textContent('#copy-toast'), isToastHit]).toEqual(['Link updated', false]);
  await page.click('.cm-live-link-text:has-text("bad")');
  await page.click('[data-link-action="open"]');
  await expect.poll(() => page.textContent('#copy-toast')).toBe('The link URL is invalid');

  await page.click('[data-live-frontmatter-key="type"]');
  // Some browsers translate the page.
  await page.locator('option:text("note")').evaluate((option) => option.replaceChildren('Notiz'));
  await page.selectOption('[data-frontmatter-field-value="type"]', 'Notiz');
  await page.click('[data-live-frontmatter-key="owner"]');
  await page.click('[data-frontmatter-field-action="edit"]');
  await page.fill('[data-dialog-field="value"]', 'bob');
  await expect.poll(text).toContain('---\ntype: note\nowner: ann\n---\n');
  // What somebody else writes into the line while the dialog is open stays.
  await write('plan.md', (await text()).replace('ann', 'eve'));
  await page.waitForSelector('.cm-live-frontmatter-value:has-text("eve")');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.textContent('#copy-toast')).toContain('your change was not made');
  await page.click('[data-live-frontmatter-key="type"]');
  await page.click('[data-frontmatter-field-action="add"]');
  await page.click('#app-dialog-confirm');
  await page.fill('[data-dialog-field="value"]', '2026-01-02');
  await page.keyboard.press('Enter');
  await page.click('[data-live-frontmatter-key="last_updated"]');
  await page.focus('[data-frontmatter-field-value="last_updated"]');
  await page.keyboard.type('05062027');
  await expect.poll(text).toContain('owner: eve\nlast_updated: 2027-05-06\n---\n');
  // Cleared part by part, a date says so at its first one only.
  for (const key of [
    'Backspace',
    'ArrowLeft',
    'Backspace',
    'ArrowLeft',
    'Backspace',
    'Shift+Tab',
  ]) {
    await page.keyboard.press(key);
  }
  await expect.poll(text).toMatch(/\nlast_updated: *\n---\n/);

  // Another program draws the picture anew, and the writer comes back to the page.
  const comeBack = async () => {
    const looking = page.waitForResponse(/document-status.*a\.svg/);
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await looking;
  };
  await comeBack();
  await write('a.svg', pictureFile(300));
  await comeBack();
  const drawn = page.locator('.cm-live-block-preview [data-tessen-image]').first();
  await expect
    .poll(() => drawn.evaluate((element: HTMLImageElement) => element.naturalWidth))
    .toBe(300);

  await page.click('.cm-live-link-text:has-text("guide")');
  await page.click('[data-link-action="open"]');
  await page.waitForFunction(() => window.location.search.includes('guide.md'));

  // A link in a preview leads there, too, without loading the page anew.
  const start = () => page.evaluate(() => performance.timeOrigin);
  const before = await start();
  await page.click('#mode-live');
  await page.focus('.cm-live-block-preview a');
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => window.location.search.includes('plan.md'));
  expect(await start()).toBe(before);
});

test('a component makes its document an MDX document first', async () => {
  const { page, root } = await openWorkbench({ files: TOOLBAR_FILES, address: '/?file=plan.md' });
  const command = async (name: string) => {
    await page.keyboard.type(`/${name}`);
    await page.waitForSelector('.cm-tooltip-autocomplete [aria-selected]');
    // The list takes no key in its first moment.
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100)));
    await page.keyboard.press('Enter');
  };
  await page.click('#mode-source');
  await page.click('.cm-content');
  await page.keyboard.press('Control+End');
  await command('doclink');
  await page.fill('[data-dialog-field="link"]', 'docs/guide.md');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.cm-line:has-text("[Guide](./docs/guide.md)")');

  await page.keyboard.press('Enter');
  await command('decision');
  await page.click('#app-dialog-confirm');
  await page.waitForSelector('[data-tree-path="plan.mdx"].is-active');
  await page.waitForSelector(
    '#document-content .mdx-decision-box, #document-content .mdx-component',
  );
  expect(await readFile(path.join(root, 'plan.mdx'), 'utf8')).toContain(
    '(./docs/guide.md)\n<Decision',
  );
  await expect.poll(() => page.textContent('.document-tab')).toContain('plan.mdx');
});
