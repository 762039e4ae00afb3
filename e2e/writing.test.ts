import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import type { Page, Route } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = {
  'README.md': '# Notes\r\n\r\nFirst line.\r\nSecond line.\r\n',
  'plan.md': '# Plan\n\nText.\n',
};

test('a writer types in Source and Live, and the file follows', async () => {
  const { page, root } = await openWorkbench({ files: FILES });
  const text = (file: string) => readFile(path.join(root, file), 'utf8');
  await page.waitForSelector('#document-content h1');

  await page.click('#mode-source');
  await page.click('.cm-line:has-text("First line.")');
  const margin = () => page.$eval('.cm-line', (line) => line.getBoundingClientRect().left);
  const marginBefore = await margin();
  await page.keyboard.press('End');
  await page.keyboard.type(' More.');
  await page.waitForSelector('#document-content p:has-text("First line. More.")');
  expect(Math.abs((await margin()) - marginBefore)).toBeLessThan(10);
  // Only the line that was edited differs for Git.
  expect(await text('README.md')).toBe('# Notes\r\n\r\nFirst line. More.\r\nSecond line.\r\n');

  await page.click('#mode-live');
  await page.keyboard.type('!\n\n- one\ntwo\nthree');
  await page.waitForSelector('#document-content li:has-text("three")', { state: 'attached' });
  await page.click('#mode-preview');
  await page.waitForSelector('#document-content p:has-text("More.!")');
  // The first change brings an outline, which takes no room from whoever writes.
  await page.waitForSelector('.document-start');
  // Each item has its number beside it, although nobody saw it drawn.
  const distances = () =>
    page.$$eval('#document-content li', (items) =>
      items.map((item) => {
        const line = item.closest('[data-source-list-line]')?.getAttribute('data-source-list-line');
        const number = document.querySelector(`button[data-source-line="${line}"]`);
        const top = number?.getBoundingClientRect().top ?? Number.NaN;
        return Math.abs(top - item.getBoundingClientRect().top) < 10;
      }),
    );
  await expect.poll(distances).toEqual([true, true, true]);
});

const WAYS_TO_LEAVE: readonly (readonly [string, (page: Page) => Promise<unknown>])[] = [
  ['opens another document', (page) => page.click('[data-tree-path="plan.md"]')],
  ['goes back', (page) => page.click('#history-back')],
  ['reloads', (page) => page.reload()],
  ['closes the only tab', (page) => page.click('.document-tab-close')],
  ['closes the page', (page) => page.close({ runBeforeUnload: true })],
];

test('the last word is on disk, however soon the writer leaves', async () => {
  const { page, root } = await openWorkbench({ files: FILES });
  const text = () => readFile(path.join(root, 'README.md'), 'utf8');
  await page.click('[data-tree-path="plan.md"]');
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  for (const [index, [way, leave]] of WAYS_TO_LEAVE.entries()) {
    await page.click('[data-tree-path="README.md"]');
    await page.waitForSelector('#document-content h1:text-is("Notes")');
    await page.click('#mode-source');
    await page.click('.cm-line:has-text("Second line.")');
    await page.keyboard.press('End');
    await page.keyboard.type(` word${index}`);
    await leave(page);
    await expect.poll(text, { message: way }).toContain(`word${index}`);
  }
});

test('what cannot be saved is told until it is, and nobody’s text is replaced unseen', async () => {
  const { page, root, write } = await openWorkbench({ files: FILES, address: '/?file=plan.md' });
  const file = path.join(root, 'plan.md');
  const text = () => readFile(file, 'utf8');
  const notice = page.locator('#unsaved-text-notice');
  const type = async (words: string) => {
    await page.click('.cm-line >> nth=2');
    await page.keyboard.press('End');
    await page.keyboard.type(words);
  };
  /** The others are first, however busy the machine is. */
  const typeWhileOthersWrite = async (words: string, theirs: string) => {
    await page.context().setOffline(true);
    await type(words);
    await write('plan.md', theirs);
    await page.context().setOffline(false);
  };
  await page.click('#mode-source');
  await page.waitForSelector('.cm-line');

  // The first save still arrives, and its answer does not.
  const loseAnswer = async (route: Route) => {
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort();
  };
  await page.route('**/api/document?**', loseAnswer, { times: 1 });
  await type(' Offline.');
  await notice.waitFor();
  await expect.poll(() => page.textContent('#source-sync-status')).toBe('Sync failed');
  await page.click('[data-tree-path="README.md"]');
  await page.click('#app-dialog-cancel');
  await type(' Still.');
  await expect.poll(() => notice.isVisible()).toBe(true);
  await page.context().setOffline(false);
  await notice.waitFor({ state: 'hidden' });
  expect(await text()).toBe('# Plan\n\nText. Offline. Still.\n');

  await typeWhileOthersWrite(' Mine.', '# Plan\n\nTheirs.\n');
  await page.click('#unsaved-text-compare');
  await expect.poll(() => page.inputValue('.file-version')).toBe('# Plan\n\nTheirs.\n');
  await page.click('text="Use this version"');
  await notice.waitFor({ state: 'hidden' });
  expect(await text()).toBe('# Plan\n\nTheirs.\n');
  await page.click('.cm-line');
  await page.keyboard.press('Control+z');
  await expect.poll(text).toBe('# Plan\n\nText. Offline. Still. Mine.\n');

  // Whoever keeps their words takes none from others in lines of their own.
  await typeWhileOthersWrite(' Again.', '# Their plan\n\nTheirs.\n');
  await page.click('#unsaved-text-compare');
  await page.click('#app-dialog-confirm:text("Keep my text")');
  await page.keyboard.type(' And on.');
  const kept = '# Their plan\n\nText. Offline. Still. Mine. Again. And on.\n';
  await expect.poll(text).toBe(kept);

  await rm(file);
  await type(' Lost.');
  await notice.waitFor();
  await page.click('.document-tab-close');
  await page.click('#app-dialog-confirm');
  await page.waitForSelector('#document-empty-state');
  await expect.poll(() => notice.isVisible()).toBe(false);
});

test('another version opens where it differs', async () => {
  const lines = (words: string) => `${'Same.\n\n'.repeat(200)}${words}\n`;
  const { page, write } = await openWorkbench({ files: { 'README.md': lines('Old.') } });
  await page.click('#mode-source');
  await page.waitForSelector('.cm-line');
  await page.focus('.cm-content');
  await page.keyboard.press('Control+End');
  await page.keyboard.press('ArrowUp');
  // The others are first, however busy the machine is.
  await page.context().setOffline(true);
  await page.keyboard.type('Mine. ');
  await write('README.md', lines('Theirs.'));
  await page.context().setOffline(false);
  await page.click('#unsaved-text-compare');
  const field = page.locator('textarea.file-version');
  const seen = await field.evaluate((element) => {
    if (!(element instanceof HTMLTextAreaElement)) return null;
    const { value, selectionStart, selectionEnd, scrollTop } = element;
    return { text: value.slice(selectionStart, selectionEnd), isScrolled: scrollTop > 0 };
  });
  expect(seen).toEqual({ text: 'Theirs.', isScrolled: true });
});

test('who writes in a table cell goes on after a look at a menu or a dialog', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '| Task |\n| --- |\n| Read |\n' },
    address: '/?file=README.md',
  });
  await page.click('#mode-live');
  await page.click('.cm-live-table td');
  await page.keyboard.press('End');
  for (const opener of ['#document-actions-more', '#agent-context-toggle', '#document-new']) {
    await page.click(opener);
    await page.keyboard.press('Escape');
    await page.keyboard.type(' on');
  }
  await page.keyboard.press('Enter');
  await expect
    .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
    .toContain('| Read on on on |');
});

test('who writes in a table cell goes on while the file changes, and until another is there', async () => {
  const table = '| Task | Owner |\n|---|---|\n| Read | Bo |\n';
  const files = { ...FILES, 'README.md': table };
  const { page, root, write } = await openWorkbench({ files });
  await page.click('#mode-live');
  await page.click('.cm-live-table td:has-text("Read")');
  await page.keyboard.type(' it');
  // On a busy machine a program takes a while from emptying a file to writing it.
  await write('README.md', '');
  await page.waitForTimeout(150);
  await write('README.md', `Theirs.\n\n${table}| Write | Ann |\n`);
  await page.waitForSelector('.cm-line:has-text("Theirs.")');
  await page.keyboard.type(' now');
  await page.keyboard.press('Enter');
  const text = () => readFile(path.join(root, 'README.md'), 'utf8');
  const edited = `Theirs.\n\n${table.replace('Read', 'Read it now')}| Write | Ann |\n`;
  await expect.poll(text).toBe(edited);

  const writeOn = async (letter: string) => {
    await page.click('.cm-live-table td:has-text("Ann")');
    await page.keyboard.press('End');
    await page.keyboard.type(letter);
  };
  const later = ['i', 'e'];
  await page.route('**/api/document?**README.md**', async (route) => {
    const letter = route.request().method() === 'POST' && later.shift();
    if (letter) await writeOn(letter);
    await route.continue();
  });
  await writeOn('a');
  await page.click('[data-tree-path="plan.md"]');
  await page.waitForSelector('#document-content h1:text-is("Plan")', { state: 'attached' });
  expect(await text()).toBe(edited.replace('Ann', 'Annaie'));
});

test('who writes goes on in their line, whatever they press or open in between', async () => {
  const paragraphs = Array.from({ length: 80 }, (_, index) => `Line ${index}.`).join('\n\n');
  const { page, root } = await openWorkbench({
    files: { 'README.md': `# Readme\n\n${paragraphs}\n`, 'plan.md': `# Plan\n\n${paragraphs}\n` },
    address: '/?file=README.md',
  });
  await page.click('[data-tree-path="plan.md"]', { modifiers: ['Control'] });
  const tab = (name: string) => page.locator('.document-tab-title', { hasText: name });
  await tab('README.md').click();
  await page.click('#mode-live');
  await page.locator('.cm-content:focus').waitFor();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(' One');
  await page.click('#document-favorite-toggle');
  await page.keyboard.type(' two');
  await tab('plan.md').click();
  await page.getByText('Plan', { exact: true }).first().waitFor();
  await tab('README.md').click();
  await page.locator('.cm-line', { hasText: 'One two' }).waitFor();
  await page.keyboard.type(' three');
  await page.hover('.document-tab:not(.is-active)');
  await page.click('.document-tab:not(.is-active) .document-tab-close');
  await page.keyboard.type(' four');
  await page.click('[data-tree-path="plan.md"]');
  await page.waitForSelector('.cm-line:has-text("Plan")');
  await page.click('#history-back');
  await page.keyboard.type(' and');
  for (const mode of ['source', 'preview', 'source']) await page.click(`#mode-${mode}`);
  await page.keyboard.type(' five');
  // Another window was put to Preview.
  await page.evaluate(() => localStorage.setItem('tessen-mode', 'preview'));
  await page.reload();
  await page.locator('.cm-content:focus').waitFor();
  await page.keyboard.type(' six');
  await expect
    .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
    .toMatch(/^# Readme\n[^]*One two three four and five six\s*$/);
});

test.each([
  ['a reload', (page: Page) => page.reload()],
  [
    'a look at another document',
    async (page: Page) => {
      await page.click('[data-tree-path="plan.md"]');
      await page.locator('.cm-line', { hasText: 'Plan' }).waitFor();
      await page.click('#history-back');
      await page.locator('.cm-live-table').waitFor();
    },
  ],
])(
  'who wrote in a table or has pressed a component goes on below it after %s',
  async (_, leave) => {
    const { page, root } = await openWorkbench({
      files: {
        'README.md':
          '# Notes\n\n| Task |\n|---|\n| Read |\n\nThen.\n\n<DecisionBox>\nYes.\n</DecisionBox>\n\nEnd.\n',
        'plan.md': '# Plan\n',
      },
      address: '/?file=README.md',
    });
    await page.click('#mode-live');
    for (const [pressed, word] of [
      ['.cm-live-table td', 'first'],
      ['.cm-live-block-preview-mdx .cm-live-block-preview-card', 'second'],
    ] as const) {
      await page.click(pressed);
      await leave(page);
      await page.locator('.cm-content:focus').waitFor();
      await page.keyboard.type(word);
    }
    await expect
      .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
      .toMatch(/Read \|\s+first\s+Then\.[^]*<\/DecisionBox>\s+second\s+End\./);
  },
);
