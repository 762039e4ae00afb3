import { readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

/** The server answers at once, but the page hears of it only when the function is called. */
async function holdNextAnswer(
  page: Page,
  address: string,
  status = 200,
  times = 1,
): Promise<() => void> {
  let release = () => {};
  const isReleased = new Promise<void>((resolve) => {
    release = resolve;
  });
  const hold = async (route: Parameters<Parameters<Page['route']>[1]>[0]) => {
    const response = await route.fetch();
    await isReleased;
    await route.fulfill({ response, status });
  };
  await page.route(address, hold, { times });
  return release;
}

/** Documents come late, as from a slow disk. */
async function slowDown(page: Page): Promise<void> {
  await page.route('**/api/document?*', async (route) => {
    if (route.request().method() === 'GET') await delay(1000);
    // The test may be over by then.
    await route.fallback().catch(() => undefined);
  });
}

/** The tab is active before. */
const isShown = (page: Page, title: string) =>
  page.waitForSelector(`#document-content h1:text-is("${title}")`, { state: 'attached' });

test('letters go where they are typed, whatever arrives meanwhile', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n', 'log.md': '# Log\n' },
  });
  const search = page.locator('#tree-filter');
  const isTypedInSearch = () => search.evaluate((field) => field === document.activeElement);

  const releaseEditor = await holdNextAnswer(page, '**/source-editor.bundle.js*');
  await page.reload();
  await page.click('#mode-live');
  await search.press('p');
  releaseEditor();
  await page.waitForSelector('#source-editor .cm-content');
  expect(await isTypedInSearch()).toBe(true);

  await page.click('[data-tree-path="plan.md"]', { modifiers: ['Control'] });
  await isShown(page, 'Plan');
  const releaseDocument = await holdNextAnswer(page, '**/api/document?*README.md*');
  await page.click('[data-document-tab-path="README.md"] .document-tab-title');
  await search.press('p');
  releaseDocument();
  await isShown(page, 'Notes');
  expect(await isTypedInSearch()).toBe(true);

  // Each press counts from the tab that the one before leads to.
  await search.fill('');
  await page.click('[data-tree-path="log.md"]', { modifiers: ['Control'] });
  await isShown(page, 'Log');
  const releaseNext = await holdNextAnswer(page, '**/api/document?*README.md*');
  await page.keyboard.press('Control+Tab');
  await page.keyboard.press('Control+Tab');
  await isShown(page, 'Plan');
  releaseNext();

  await page.focus('[data-tree-path="log.md"]');
  await page.keyboard.press('F2');
  await page.fill('#app-dialog-input', 'journal.md');
  const releaseTree = await holdNextAnswer(page, '**/api/tree?*');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[data-document-tab-path="journal.md"]');
  await search.press('p');
  releaseTree();
  await page.waitForSelector('#copy-toast:has-text("journal.md")');
  expect(await isTypedInSearch()).toBe(true);
});

test.for(['live', 'source'])(
  'in %s, whoever presses a heading in the outline writes there, however late anything comes',
  async (mode) => {
    const parts = Array.from({ length: 40 }, (_, index) => `## Part ${index}\n\nWords.\n`);
    const { page, root } = await openWorkbench({ files: { 'README.md': parts.join('\n') } });
    const writeAt = async (heading: string, word: string) => {
      await page.click(`.outline-link:has-text("${heading}")`);
      await page.keyboard.press('End');
      await page.keyboard.type(word);
    };
    const releaseEditor = await holdNextAnswer(page, '**/source-editor.bundle.js*');
    await page.reload();
    await page.click(`#mode-${mode}`);
    await writeAt('Part 20', ' one');
    releaseEditor();
    await page.waitForSelector('.cm-line:has-text("Part 20 one")');
    // The outline knows the lines of the saved text.
    for (let count = 0; count < 3; count += 1) await page.keyboard.press('Enter');
    await writeAt('Part 30', ' two');
    // This one is too short to reach the top.
    await writeAt('Part 39', ' three');
    // The cursor is in sight there.
    await writeAt('Part 38', ' four');
    await expect
      .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
      .toMatch(/^## Part 20 one$[^]*^## Part 30 two$[^]*^## Part 38 four$[^]*^## Part 39 three$/m);
  },
);

test('an answer that a later one has overtaken takes nothing out of the tree', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Notes\n' },
    // The page looks at the tree by itself, too, and would get the answer that is held.
    initScript: () => void Object.assign(window, { setInterval: () => 0 }),
  });
  const makeFolder = async (name: string) => {
    await page.click('#file-tree', { button: 'right', position: { x: 100, y: 300 } });
    await page.click('[data-file-action="new-folder"]');
    await page.fill('#app-dialog-input', name);
    await page.keyboard.press('Enter');
    await page.waitForSelector('#app-dialog', { state: 'hidden' });
  };
  const release = await holdNextAnswer(page, '**/api/tree?*');
  const asked = page.waitForRequest('**/api/tree?*');
  await makeFolder('first');
  await asked;
  await makeFolder('second');
  await page.waitForSelector('#copy-toast:has-text("second")');
  release();
  await page.waitForSelector('#copy-toast:has-text("first")');
  expect(await page.locator('[data-tree-path="second"]').count()).toBe(1);
});

test('only a file that has gone loses its tab', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n', 'team.md': '# Team\n' },
  });
  const tabs = page.locator('.document-tab-title');
  const title = '#document-content h1';
  const failNext = (file: string) =>
    page.route(`**/api/document?*${file}*`, (route) => route.fulfill({ status: 500 }), {
      times: 1,
    });
  for (const name of ['Plan', 'Team']) {
    await page.click(`[data-tree-path="${name.toLowerCase()}.md"]`, { modifiers: ['Control'] });
    await isShown(page, name);
  }

  // A start that cannot read its document.
  await failNext('team.md');
  await page.reload();
  await page.waitForSelector('#document-content .error-message');
  await expect.poll(() => tabs.allTextContents()).toEqual(['README.md', 'plan.md', 'team.md']);
  await tabs.nth(2).click();
  await page.waitForSelector(`${title}:text-is("Team")`);

  // Somebody who goes on before the first document is there.
  const release = await holdNextAnswer(page, '**/api/document?*team.md*');
  await page.reload();
  await page.waitForSelector('[data-tree-path="plan.md"]', { state: 'attached' });
  await page.keyboard.press('Control+Shift+Tab');
  await page.waitForSelector(`${title}:text-is("Plan")`, { state: 'attached' });
  release();
  await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
  expect(await page.locator(title).innerText()).toBe('Plan');
  expect(await tabs.allTextContents()).toEqual(['README.md', 'plan.md', 'team.md']);

  // A neighbour that cannot be read, in place of a document that was closed.
  await page.click('#mode-live');
  await page.waitForSelector('.cm-content');
  await failNext('team.md');
  await page.click('.document-tab.is-active .document-tab-close');
  await page.waitForSelector('#document-content .error-message');
  await expect.poll(() => page.locator('.cm-content').isVisible()).toBe(false);
  expect(new URL(page.url()).searchParams.get('file')).toBeNull();

  await rm(path.join(root, 'team.md'));
  await tabs.nth(1).click();
  await page.waitForSelector(`${title}:text-is("Notes")`);
  await expect.poll(() => tabs.allTextContents()).toEqual(['README.md']);
});

test('nobody has to choose between versions of a text that they have left', async () => {
  const { page, write } = await openWorkbench({ files: { 'README.md': '# Notes\n' } });
  await page.click('#mode-source');
  // The others are first, however busy the machine is.
  await page.route('**/api/document?*', async (route) => {
    if (route.request().method() === 'POST') await write('README.md', '# Theirs\n');
    await route.fallback();
  });
  await page.locator('.cm-content').press('x');
  await page.waitForSelector('#unsaved-text-compare');
  // The page may be asking for their version by itself, too.
  const release = await holdNextAnswer(page, '**/api/document?*README.md*', 200, Infinity);
  const answered = page.waitForEvent('requestfinished', (request) =>
    request.url().includes('/api/document?'),
  );
  await page.click('#unsaved-text-compare');
  await page.click('.document-tab-close');
  await page.click('#app-dialog-confirm:text("Leave without saving")');
  await page.waitForSelector('#document-empty-state');
  release();
  await answered;
  await page.evaluate(() => new Promise(requestAnimationFrame));
  expect(await page.isVisible('#app-dialog')).toBe(false);
});

test('commands mean the document that was asked for last, also while it is on its way', async () => {
  const names = ['README', 'plan', 'team', 'log'];
  const { page } = await openWorkbench({
    files: Object.fromEntries(names.map((name) => [`${name}.md`, `# ${name}\n`])),
    context: { permissions: ['clipboard-read', 'clipboard-write'] },
  });
  const tabs = page.locator('.document-tab-title');
  const shown = page.locator('#document-content h1');
  const hold = (name: string) => holdNextAnswer(page, `**/api/document?*${name}.md*`);

  const releaseLog = await hold('log');
  for (const name of names.slice(1)) {
    await page.click(`[data-tree-path="${name}.md"]`, { modifiers: ['Control'] });
  }
  expect(await tabs.allTextContents()).toEqual(names.map((name) => `${name}.md`));
  await page.keyboard.press('Control+Shift+C');
  await page.waitForSelector('#copy-toast:visible');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('log.md');
  releaseLog();
  await expect.poll(() => shown.textContent()).toBe('log');

  const releaseTeam = await hold('team');
  await page.keyboard.press('Control+Shift+Tab');
  await page.keyboard.press('Control+w');
  await page.keyboard.press('Control+w');
  expect(await tabs.allTextContents()).toEqual(['README.md', 'plan.md']);
  releaseTeam();
  await expect.poll(() => shown.textContent()).toBe('plan');

  for (const name of ['team', 'log']) {
    await page.click(`[data-tree-path="${name}.md"]`);
    await expect.poll(() => shown.textContent()).toBe(name);
  }
  const releaseStep = await hold('team');
  await page.click('#history-back');
  await page.click('#history-back');
  await expect.poll(() => shown.textContent()).toBe('plan');
  releaseStep();

  // A document that does not come leaves the tabs as they were, but for what was done to them since.
  const releaseFailure = await holdNextAnswer(page, '**/api/document?*team.md*', 500);
  await page.click('[data-tree-path="team.md"]', { modifiers: ['Control'] });
  await page.hover('[data-document-tab-path="README.md"]');
  await page.click('[data-document-tab-path="README.md"] .document-tab-close');
  releaseFailure();
  await page.waitForSelector('#copy-toast:has-text("Could not open target")');
  await expect.poll(() => tabs.allTextContents()).toEqual(['plan.md']);
});

test('who asks twice for a document that does not come goes on in theirs', async () => {
  const { page, origin } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n' },
  });
  const shown = page.locator('.cm-content');
  await page.click('[data-tree-path="plan.md"]', { modifiers: ['Control'] });
  await isShown(page, 'Plan');
  await page.click('#mode-live');
  await expect.poll(() => shown.innerText()).toContain('Plan');
  await page.route(`${origin}/api/document?*README.md*`, async (route) => {
    await delay(500);
    await route.abort().catch(() => undefined);
  });
  await page.dblclick('[data-tree-path="README.md"]');
  await page.waitForSelector('#copy-toast:has-text("does not answer")');
  await page.waitForSelector('.document-tab.is-active[data-document-tab-path="plan.md"]');
  expect(await shown.innerText()).toContain('Plan');
});

test('what is typed goes into the document that was asked for, however late it comes', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n', 'team.md': '# Team\n' },
  });
  const { keyboard } = page;
  const hasText = (file: string, text: string) =>
    expect.poll(() => readFile(path.join(root, file), 'utf8').catch(() => '')).toBe(text);
  await slowDown(page);

  // The editor has to come, too.
  await keyboard.press('Control+k');
  await keyboard.type('plan');
  await keyboard.press('Enter');
  await keyboard.press('Control+l');
  await keyboard.type('hello ');
  await hasText('plan.md', '# hello Plan\n');

  // Words for a document that is left before it is there.
  await page.fill('#tree-filter', '');
  await page.click('[data-tree-path="team.md"]', { modifiers: ['Control'] });
  await keyboard.press('Control+l');
  await keyboard.type('we ');
  await keyboard.press('Control+Tab');
  await keyboard.press('End');
  await keyboard.type(' well');
  await hasText('team.md', '# we Team\n');
  await hasText('plan.md', '# hello Plan well\n');
  await page.waitForSelector('.cm-line:has-text("Plan")');

  const releaseTeam = await holdNextAnswer(page, '**/api/document?*team.md*');
  await keyboard.press('Control+Tab');
  await keyboard.press('End');
  await keyboard.type(' meet');
  await page.click('.cm-line:has-text("Plan")');
  await keyboard.press('End');
  await keyboard.type(' stays');
  releaseTeam();
  await hasText('plan.md', '# hello Plan well stays\n');
  await hasText('team.md', '# we Team meet\n');

  const releaseFailure = await holdNextAnswer(page, '**/api/document?*plan.md*', 500);
  await keyboard.press('Control+Tab');
  await keyboard.type('no');
  releaseFailure();
  await page.waitForSelector('#copy-toast:has-text("Could not open target")');
  await keyboard.type('where');
  expect(await page.inputValue('.file-version')).toBe('nowhere');
  await page.click('#app-dialog-confirm');

  const made = await holdNextAnswer(page, '**/api/create-document?*');
  await page.click('#document-new');
  await keyboard.type('fresh');
  await keyboard.press('Enter');
  await keyboard.type('- one');
  await keyboard.press('Enter');
  made();
  await keyboard.type('two');
  await hasText('fresh.md', '# fresh\n\n- one\n- two');
  await hasText('README.md', '# Notes\n');
  await hasText('team.md', '# we Team meet\n');
});

test('words that come into their document late leave the reader where they went', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n' },
  });
  const { keyboard } = page;
  const plan = () => readFile(path.join(root, 'plan.md'), 'utf8');
  const writeEarly = async (word: string) => {
    const release = await holdNextAnswer(page, '**/api/document?*plan.md*');
    await page.click('[data-tree-path="plan.md"]');
    await keyboard.press('Control+l');
    await keyboard.type(word);
    return release;
  };
  await page.click('#mode-live');
  await page.waitForSelector('.cm-content');

  const release = await writeEarly('we ');
  await page.dblclick('[data-tree-path="README.md"]');
  release();
  await expect.poll(plan).toBe('# we Plan\n');
  await page.waitForSelector('.cm-line:has-text("Notes")');

  const releaseAgain = await writeEarly('all ');
  await keyboard.press('Control+w');
  releaseAgain();
  await expect.poll(plan).toBe('# we all Plan\n');
  await page.waitForSelector('#document-empty-state');
  // Without a document nobody writes, and nothing keeps the app from leaving.
  await keyboard.type('nowhere');
  expect(await page.evaluate<unknown>('window.corvaneSaveEdits({ isLeaving: true })')).toBeNull();
});

test('the app takes no page away whose words still wait for their documents', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n', 'team.md': '# Team\n' },
  });
  const { keyboard } = page;
  const leave = () => page.evaluate<unknown>('window.corvaneSaveEdits({ isLeaving: true })');
  const text = (file: string) => readFile(path.join(root, file), 'utf8');
  await page.click('#mode-live');
  await page.waitForSelector('.cm-content');

  const releasePlan = await holdNextAnswer(page, '**/api/document?*plan.md*');
  await page.click('[data-tree-path="plan.md"]', { modifiers: ['Control'] });
  await keyboard.press('Control+l');
  await keyboard.type('we ');
  await page.click('[data-tree-path="team.md"]', { modifiers: ['Control'] });
  const left = leave();
  releasePlan();
  expect(await left).toBeNull();
  expect(await text('plan.md')).toBe('# we Plan\n');

  await page.reload();
  const make = await holdNextAnswer(page, '**/api/create-document?*');
  await page.click('#document-new');
  await keyboard.type('fresh');
  await keyboard.press('Enter');
  await keyboard.type('hello');
  const leftAgain = leave();
  make();
  expect(await leftAgain).toBeNull();
  expect(await text('fresh.md')).toBe('# fresh\n\nhello');
});

test('words can be copied when the editor does not come that they were typed for', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Notes\n', 'plan.md': '# Plan\n' },
  });
  const isTyped = () => document.querySelector<HTMLTextAreaElement>('#early-keys')?.value === 'we';
  await page.route('**/source-editor.bundle.js*', async (route) => {
    // The page before the reload has asked for it, too, and the test may be over by then.
    const typed = page.waitForFunction(isTyped);
    await typed.then(() => route.abort()).catch(() => undefined);
  });
  await page.reload();
  const releasePlan = await holdNextAnswer(page, '**/api/document?*plan.md*');
  await page.click('[data-tree-path="plan.md"]');
  await page.keyboard.press('Control+l');
  await page.keyboard.type('we');
  await page.waitForSelector('#copy-toast:has-text("editor")');
  releasePlan();
  await expect.poll(() => page.locator('.file-version').inputValue()).toBe('we');
});

test('a click counts although what was pressed is drawn anew meanwhile', async () => {
  const { page, write } = await openWorkbench({
    files: { 'README.md': '[Plan](plan.md)\n', 'plan.md': '# Plan\n', 'team.md': '# Team\n' },
  });
  const press = async (target: string, file: string, answer: string) => {
    await page.hover(target);
    await page.mouse.down();
    const answered = page.waitForResponse(answer);
    await write(file, '# New\n\n[Plan](plan.md)\n');
    await (await answered).finished();
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve)));
    await page.mouse.up();
  };
  await press('#document-content a', 'README.md', '**/api/document?*');
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  await press('[data-tree-path="team.md"]', 'a.md', '**/api/tree?*');
  await page.waitForSelector('#document-content h1:text-is("Team")');
  await page.waitForSelector('[data-tree-path="a.md"]');
});

test('a file keeps its line breaks, however soon its writer goes on', async () => {
  const { page, root } = await openWorkbench({ files: { 'README.md': '# Notes\r\n\r\nWe\r\n' } });
  const text = () => readFile(path.join(root, 'README.md'), 'utf8');
  await page.click('#mode-source');
  await page.click('.cm-line:has-text("We")');
  await slowDown(page);
  await page.keyboard.press('End');
  for (const [typed, whole] of [
    [' meet', 'We meet'],
    [' on Monday', 'We meet on Monday'],
  ] as const) {
    await page.keyboard.type(typed);
    await expect.poll(text).toBe(`# Notes\r\n\r\n${whole}\r\n`);
  }
});

test('who writes on after a rename keeps every letter, also when its answer does not come', async () => {
  const { page, root } = await openWorkbench({
    files: { 'README.md': '# Notes\n\n[Plan](plan.md)\n\nWe write.\n', 'plan.md': '# Plan\n' },
  });
  const dialog = page.locator('#app-dialog');
  const rename = async (from: string, to: string) => {
    await page.focus(`[data-tree-path="${from}"]`);
    await page.keyboard.press('F2');
    await page.fill('#app-dialog-input', to);
    await page.keyboard.press('Enter');
    await page.waitForSelector('#app-dialog-message:has-text("1 incoming reference")');
    const release = await holdNextAnswer(page, '**/api/rename-file?*');
    await page.click('#app-dialog-confirm');
    return release;
  };
  const write = async (words: string) => {
    await page.click('.cm-line:has-text("We write.")');
    await page.keyboard.press('End');
    await page.keyboard.type(words, { delay: 60 });
  };
  const hasText = (link: string, words: string) =>
    expect
      .poll(() => readFile(path.join(root, 'README.md'), 'utf8'))
      .toBe(`# Notes\n\n[Plan](${link})\n\nWe write.${words}\n`);
  await page.click('#mode-source');
  await slowDown(page);

  const release = await rename('plan.md', 'agenda.md');
  // Nobody writes into a line whose link is being changed.
  await page.keyboard.type('lost');
  await page.keyboard.press('Escape');
  expect(await dialog.isVisible()).toBe(true);
  release();
  const words = ' And we go on, right after the other name was there.';
  await write(words);
  await hasText('agenda.md', words);

  await page.clock.install();
  const releaseLate = await rename('agenda.md', 'minutes.md');
  await page.clock.fastForward(15_000);
  await write(words);
  await hasText('minutes.md', words + words);
  releaseLate();
  await page.waitForSelector('#copy-toast:has-text("minutes.md")');
});
