import { rename, utimes } from 'node:fs/promises';
import path from 'node:path';
import type { Route } from 'playwright';
import { expect, test } from 'vitest';
import { addOrigin, moveToCodeHost } from './remote.js';
import { openWorkbench } from './workbench.js';

const PLAN = `# Plan\n\n${Array.from({ length: 60 }, (_, index) => `## Part ${index + 1}\n\nText.\n`).join('\n')}`;

const FILES = {
  'README.md': '# Team notes\n\nSee [the plan](docs/plan.md) and [line 7](docs/plan.md#L7).\n',
  'docs/plan.md': PLAN,
  'docs/setup.md': '# Setup\n',
};

test('a reader follows a link, goes back, reloads, and sees what changes on disk', async () => {
  const { page, write, origin, root } = await openWorkbench({ files: FILES });
  const content = page.locator('#document-content');
  const title = (text: string) => page.waitForSelector(`#document-content h1:text-is("${text}")`);
  await title('Team notes');

  await page.click('text=the plan');
  await title('Plan');
  // The keys go on scrolling.
  await page.waitForSelector('#document-content:focus');
  await expect
    .poll(() => page.locator('.document-tab-title').allTextContents())
    .toEqual(['plan.md']);
  expect(page.url()).toBe(`${origin}/?repo=notes&file=docs%2Fplan.md`);

  await page.click('#history-back');
  await title('Team notes');
  await page.click('#history-forward');
  await title('Plan');

  await content.evaluate((element) => element.scrollTo(0, 900));
  await write('docs/plan.md', `${PLAN}\n## New\n`);
  await page.waitForSelector('#document-content h2:text-is("New")', { state: 'attached' });
  await expect.poll(() => content.evaluate(({ scrollTop }) => scrollTop)).toBe(900);

  await page.route('**/api/watch?*', (route) => route.abort());
  const asked: string[] = [];
  page.on('request', (request) => asked.push(new URL(request.url()).pathname));
  await page.reload();
  await title('Plan');
  // The page's first script asks early, under the address that the others look for.
  expect(asked.filter((pathname) => pathname === '/api/document')).toHaveLength(1);
  const address = page.url();
  await page.evaluate(() => window.history.pushState({}, '', '/?file=README.md'));
  await page.goBack();
  expect([page.url(), await page.locator('#document-content h1').textContent()]).toEqual([
    address,
    'Plan',
  ]);

  // Where nothing tells of changes the page looks itself, also for a backup that is put back.
  await write('backup', '# Old plan\n');
  await utimes(path.join(root, 'backup'), 0, 0);
  await rename(path.join(root, 'backup'), path.join(root, 'docs/plan.md'));
  await title('Old plan');
});

test('a link that leads to no document of the repository says so', async () => {
  const files = {
    'README.md': '[Issues](../../issues), [texts](docs), [people](team/)\n',
    'docs/plan.md': '# Plan\n',
    'team/README.md': '# Team\n\n[Home](..)\n',
  };
  const { page } = await openWorkbench({ files });
  await page.click('text=Issues');
  await page.waitForSelector(
    '#copy-toast:has-text("Could not open target: There is no file ../../issues")',
  );
  await page.click('text=texts');
  await page.waitForSelector('#copy-toast:has-text("There is no file docs")');

  // A folder with a README is as good as that.
  await page.click('text=people');
  await page.waitForSelector('#document-content h1:text-is("Team")');
  await page.click('text=Home');
  await page.waitForSelector('#document-content >> text=Issues');
});

test('a reader comes back to the place they left, whatever is drawn above it', async () => {
  const diagram = '```mermaid\nflowchart TD\n  A --> B --> C --> D --> E\n```\n\n';
  const above = `# Flow\n\n![Gone](gone.png)\n\n${diagram.repeat(4)}`;
  const { page, write } = await openWorkbench({
    files: { ...FILES, 'docs/flow.md': `${above}## Here\n\n${PLAN}` },
    address: '/?file=docs/flow.md',
  });
  const content = page.locator('#document-content');
  const place = () =>
    content.evaluate((element) => [
      element.scrollTop,
      element.querySelector('#here')?.getBoundingClientRect().top,
    ]);
  const isDrawn = () =>
    page.waitForFunction(
      () => document.querySelectorAll('[data-mermaid-state="ready"]').length === 4,
    );
  await isDrawn();
  await content.evaluate((element) => element.scrollTo(0, 1900));
  const left = await place();

  await write('docs/flow.md', `${above}## Here\n\n${PLAN}\n## New\n`);
  await page.waitForSelector('#document-content h2:text-is("New")', { state: 'attached' });
  await expect.poll(place).toEqual(left);

  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1:text-is("Team notes")');
  await page.click('#history-back');
  await page.waitForSelector('#here');
  await expect.poll(place).toEqual(left);

  // Another window was put to Live.
  await page.evaluate(() => localStorage.setItem('tessen-mode', 'live'));
  await page.reload();
  await isDrawn();
  await expect.poll(place).toEqual(left);
});

test('a link leads to a heading, also where the page has an element of its name', async () => {
  const text = 'Text.\n\n'.repeat(60);
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n\n[tree](a.md#file-tree), [blank line](a.md#L124)\n',
      'a.md': `# A\n\n[again](#filetree)\n\n${text}## File tree\n\n[here](#filetree)\n\n${text}`,
    },
  });
  const distance = () =>
    page.evaluate(() => {
      const top = (selector: string) =>
        document.querySelector(selector)?.getBoundingClientRect().top ?? 0;
      return top('#document-content h2') - top('#document-content');
    });
  await page.click('text=tree');
  await page.waitForSelector('#document-content h2');
  await expect.poll(distance).toBeLessThan(50);
  await page.locator('#document-content').evaluate((element) => element.scrollTo(0, 0));
  await page.click('#document-content >> text=again');
  await expect.poll(distance).toBeLessThan(50);

  // Back leads to where the link was pressed, and then to the other document.
  await page.click('#document-content >> text=here');
  await page.click('#history-back');
  await expect.poll(distance).toBeGreaterThan(1000);
  await page.click('#history-back');
  await page.waitForSelector('#document-content h1:text-is("Team notes")');
  // The line above the heading has no number to scroll to.
  await page.click('text=blank line');
  await page.waitForSelector('#document-content h2');
  expect(await distance()).toBeLessThan(150);
});

test('tabs open beside each other, close, and come back with the next visit', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const tabs = page.locator('.document-tab-title');
  await page.click('text=the plan', { modifiers: ['Control'] });
  await expect.poll(() => tabs.allTextContents()).toEqual(['README.md', 'plan.md']);
  await expect
    .poll(() => page.locator('.document-tab.is-active').textContent())
    .toContain('README.md');

  await tabs.nth(1).click();
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  await page.dragAndDrop('.document-tab:nth-child(2)', '.document-tab:nth-child(1)', {
    targetPosition: { x: 5, y: 10 },
  });
  await expect.poll(() => tabs.allTextContents()).toEqual(['plan.md', 'README.md']);
  await page.reload();
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  await expect.poll(() => tabs.allTextContents()).toEqual(['plan.md', 'README.md']);

  await page.locator('.document-tab.is-active .document-tab-close').click();
  await page.waitForSelector('#document-content h1:text-is("Team notes")');
  await page.locator('.document-tab-close').click();
  await page.waitForSelector('#document-empty-state:visible');
  await expect.poll(() => page.locator('.tree-file.is-active').count()).toBe(0);
  await page.reload();
  await page.waitForSelector('#document-empty-state:visible');
});

test('going back leaves a document that was opened at one of its lines', async () => {
  const { page } = await openWorkbench({
    files: { ...FILES, 'README.md': '# Team notes\n\n[line 1](README.md#L1)\n' },
    address: '/?file=docs/setup.md',
  });
  await page.click('[data-tree-path="README.md"]');
  await page.click('text=line 1');
  await page.waitForSelector('.source-line-button.is-selected');
  await page.click('#document-content h1');
  await page.click('#history-back');
  await page.click('#history-back');
  await page.waitForSelector('#document-content h1:text-is("Setup")');
});

test('a press that slips off its tab moves nothing, and closing keeps the keyboard in the strip', async () => {
  const { page } = await openWorkbench({ files: FILES });
  await page.click('text=the plan', { modifiers: ['Control'] });
  const [first, second] = await Promise.all(
    [0, 1].map((index) => page.locator('.document-tab').nth(index).boundingBox()),
  );
  const [from, to] = [first?.x ?? 0, second?.x ?? 0];
  await page.mouse.move(from + 20, 20);
  await page.mouse.down();
  await page.mouse.move(from + 20, 400);
  await page.mouse.up();
  await page.mouse.move(from + 30, 20);
  await page.mouse.move(to + 20, 20);
  await expect
    .poll(() => page.locator('.is-dragging, .is-drop-before, .is-drop-after').count())
    .toBe(0);

  await page.locator('.document-tab-close').nth(1).focus();
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => document.activeElement?.textContent === 'README.md');
});

test('a pressed tab can be dragged although a document arrives meanwhile', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const tabs = page.locator('.document-tab');
  await page.click('text=the plan', { modifiers: ['Control'] });
  const held = new Promise<Route>((resolve) => {
    void page.route('**/api/document?*', resolve, { times: 1 });
  });
  await tabs.nth(1).click();
  await tabs.nth(0).hover();
  await page.mouse.down();
  await (await held).continue();
  await page.waitForSelector('#document-content h1:text-is("Plan")');
  const target = await tabs.nth(1).boundingBox();
  await page.mouse.move((target?.x ?? 0) + (target?.width ?? 0) - 10, 20);
  await expect.poll(() => page.locator('.is-dragging').textContent()).toContain('README.md');
  await page.mouse.up();
  await expect
    .poll(() => page.locator('.document-tab-title').allTextContents())
    .toEqual(['plan.md', 'README.md']);
});

test('selected lines stand in the address and open again from it', async () => {
  const { page } = await openWorkbench({ files: FILES });
  const hash = () => new URL(page.url()).hash;
  await page.click('text=line 7');
  await page.waitForSelector('.source-line-button.is-selected[data-source-line="7"]');
  await page.click('#document-content [data-source-line="11"]', { modifiers: ['Shift'] });
  await expect.poll(hash).toBe('#L7-L11');
  await page.keyboard.press('Control+B');
  await page.waitForFunction(() => {
    const popover = document.querySelector('#selection-popover')?.getBoundingClientRect();
    const lines = [...document.querySelectorAll('.source-line-button.is-selected')];
    return (
      Math.round((lines.at(-1)?.getBoundingClientRect().left ?? 0) - (popover?.right ?? 0)) === 8
    );
  });

  await page.reload();
  await page.waitForSelector('.source-line-button.is-selected[data-source-line="11"]');
  await expect.poll(() => page.locator('.source-line-button.is-selected').count()).toBe(3);
  await page.click('#document-content h1');
  await expect.poll(hash).toBe('');
  await page.click('#document-content [data-source-line="7"]');
  await page.waitForURL(/#L7$/);
  await page.keyboard.press('Escape');
  await expect.poll(hash).toBe('');
});

test('text can be marked beside the editor, which keeps the keyboard after a mere click', async () => {
  const { page } = await openWorkbench({ files: FILES });
  await page.click('#mode-source');
  await page.click('.cm-content');
  await page.dblclick('#document-content h1', { position: { x: 10, y: 10 } });
  expect(await page.evaluate(() => getSelection()?.toString().trim())).toBe('Team');
  await page.click('#document-content h1');
  await page.waitForFunction(() => document.activeElement?.matches('.cm-content'));
});

test('the outline follows the reader, and leads them', async () => {
  const { page } = await openWorkbench({ files: FILES, address: '/?file=docs/plan.md' });
  const active = page.locator('.outline-link.is-active');
  // The last section is too short to reach the top.
  await page.click('.outline-link:has-text("Part 60")');
  await page.evaluate(() => new Promise((resolve) => void setTimeout(resolve, 100)));
  await expect.poll(() => active.textContent()).toBe('Part 60');
  await page.click('.outline-link:has-text("Part 40")');
  await expect.poll(() => active.textContent()).toBe('Part 40');
  await page.locator('#document-content').evaluate((element) => element.scrollTo(0, 0));
  await page.waitForFunction(() => !document.querySelector('.outline-link.is-active'));

  await page.click('#mode-live');
  await page.click('.outline-link:has-text("Part 2")');
  await page.locator('.cm-content').hover({ position: { x: 300, y: 300 } });
  await page.mouse.wheel(0, 1e5);
  await page.waitForFunction(() => document.querySelector('#document-outline')?.scrollTop);
  await page.click('#document-outline-toggle');
  await expect.poll(() => page.locator('#document-outline').isVisible()).toBe(false);
});

test('in a narrow window the outline waits until nobody writes', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': 'A text without sections.\n' },
    context: { viewport: { width: 1000, height: 700 } },
  });
  await page.click('#mode-live');
  await page.click('.cm-line');
  await page.keyboard.type('More. ');
  await page.waitForSelector('#document-content .is-document-change', { state: 'attached' });
  expect(await page.locator('#document-outline').isVisible()).toBe(false);
  await page.focus('#mode-live');
  await page.waitForSelector('#document-outline .document-start');
});

test('the line numbers of a table that scrolls by itself go with its rows', async () => {
  const row = (text: string) => `|${` ${text} |`.repeat(14)}`;
  const rows = Array.from({ length: 60 }, (_, index) => row(`cell of row ${index}`));
  const { page } = await openWorkbench({
    files: { 'README.md': [row('Column'), row('---'), ...rows, '', 'After.'].join('\n') },
  });
  const number = (line: number) => page.locator(`[data-source-line="${line}"]`);
  await number(3).waitFor();
  await expect.poll(() => number(62).isVisible()).toBe(false);
  await page.locator('.table-scroll').evaluate((table) => table.scrollTo(0, table.scrollHeight));
  await number(62).waitFor();
  await expect.poll(() => number(3).isVisible()).toBe(false);
  await expect.poll(() => number(1).isVisible()).toBe(true);
  const numberTop = (await number(62).boundingBox())?.y ?? 0;
  const rowTop = (await page.locator('tbody tr').last().boundingBox())?.y ?? 0;
  expect(Math.abs(numberTop - rowTop)).toBeLessThan(12);
});

test('words in tables stay whole in a narrow window', async () => {
  const { page } = await openWorkbench({
    context: { viewport: { width: 1100, height: 800 } },
    files: {
      'README.md': `## Bets

| Bet | Owner | Confidence | Why now | Cost | Status |
| --- | --- | ---: | --- | ---: | --- |
| Import from spreadsheets | Ben Okafor | 80 % | Four of five lost deals named it | 6 weeks | active |

<DataTable>
Risk,Colleague,Probability,Why now,Cost,Status
Import from spreadsheets,Ada Lovelace,80 %,Four of five lost deals named it,6 weeks,active
</DataTable>

| Page | Address |
| --- | --- |
| Plan | ${'address'.repeat(20)} |
`,
    },
  });
  const linesOf = (cell: Element, word: string) => {
    const range = document.createRange();
    const text = cell.firstChild ?? cell;
    const from = text.textContent?.indexOf(word) ?? 0;
    range.setStart(text, from);
    range.setEnd(text, from + word.length);
    return range.getClientRects().length;
  };
  for (const [mode, surface] of [
    ['live', '.cm-content'],
    ['preview', '#document-content'],
  ]) {
    await page.click(`#mode-${mode}`);
    for (const word of ['Confidence', 'Okafor', 'Probability', 'Lovelace']) {
      const cell = page.locator(`${surface} :is(th, td):visible`, { hasText: word });
      expect(await cell.evaluate(linesOf, word), `${mode}: ${word}`).toBe(1);
    }
  }
  // An address breaks: nobody wants to scroll for its end.
  const sideways = (element: Element) => element.scrollWidth - element.clientWidth;
  expect(await page.locator('.table-scroll').last().evaluate(sideways)).toBe(0);
});

test('what is copied is light and without the changes, as on paper', async () => {
  const { page, write } = await openWorkbench({
    files: { 'README.md': '# Offer\n\nThe boat.\n\nThe old price.\n\nThe quay.\n\nThe sea.\n' },
    context: { permissions: ['clipboard-read', 'clipboard-write'] },
  });
  const copied = async (from: string, to: string) => {
    await page.evaluate(
      ([first, last]) => {
        const nodeOf = (text = '') =>
          [...document.querySelectorAll('#document-content *')].findLast(
            ({ textContent }) => textContent === text,
          )?.firstChild;
        const [start, end] = [nodeOf(first), nodeOf(last)];
        if (start && end) getSelection()?.setBaseAndExtent(start, 0, end, last?.length ?? 0);
      },
      [from, to],
    );
    await page.keyboard.press('Control+c');
    return page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      const read = async (type: string) => (await item?.getType(type))?.text();
      return { text: await read('text/plain'), html: await read('text/html') };
    });
  };
  await page.click('#document-content h1');
  const published = await copied('The boat.', 'The boat.');
  await write('README.md', '# Offer\n\nThe boat.\n\nThe quay.\n\nThe sea.\n');
  await page.click('#document-deletions-toggle');
  await page.click('#theme-toggle');
  expect((await copied('The boat.', 'The quay.')).text).toBe('The boat.\n\nThe quay.');
  expect(await copied('The boat.', 'The boat.')).toEqual(published);
  expect((await copied('The old price.', 'The old price.')).text).toBe('The old price.');
  // Three clicks select up to the beginning of what follows.
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Control+c');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('The old price.\n\n');
  await page.evaluate(() => getSelection()?.modify('extend', 'forward', 'paragraph'));
  await page.keyboard.press('Control+c');
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('The quay.\n\n');
  await page.waitForSelector(':root[data-theme="dark"]');
});

test('printed and copied links lead to the code host, and those of the page stay', async () => {
  const permissions = ['clipboard-read', 'clipboard-write'];
  const workbench = await openWorkbench({ files: FILES, context: { permissions } });
  const { page } = workbench;
  await moveToCodeHost(workbench, await addOrigin(workbench));
  await page.reload();
  const plan = 'https://github.com/team/notes/blob/main/docs/plan.md';
  await page.waitForSelector('#document-content a');
  expect((await page.pdf()).toString('latin1')).toContain(`(${plan}#L7)`);

  await page.click('#document-content p', { clickCount: 3 });
  await page.keyboard.press('Control+c');
  const html = await page.evaluate(async () => {
    const [item] = await navigator.clipboard.read();
    return (await item?.getType('text/html'))?.text();
  });
  expect(html).toContain(`"${plan}"`);
  await page.click('text=the plan');
  await page.waitForSelector('#document-content h1:text-is("Plan")');
});
