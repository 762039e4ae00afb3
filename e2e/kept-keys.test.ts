import { readFile } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

/** What opens another document or mode, or answers late with a question. */
const ELSEWHERE = '[data-mode], [data-tree-item], .document-tab *, #copy-share-link';

/** Presses each button that the page has, with all that come into sight by that. */
async function pressAll(page: Page, afterEach: (name: string) => Promise<void>): Promise<void> {
  const pressed: string[] = [];
  for (;;) {
    const buttons = page.locator(`button[id]:visible:enabled:not(${ELSEWHERE})`);
    const ids = await buttons.evaluateAll((found) => found.map(({ id }) => id));
    // The first one hides the sidebar.
    const id = ids.findLast((each) => !pressed.includes(each));
    if (id === undefined) break;
    await page.click(`#${id}`);
    pressed.push(id);
    await afterEach(id);
  }
  expect(pressed).toContain('sidebar-toggle');
  expect(pressed).toContain('git-sync-open');
}

const COVERS = ':is(#app-dialog, #file-action-menu, #agent-context-popover):visible';

test.for(['live', 'preview'])(
  'in %s, keys stay where they are, whichever button beside the text is pressed',
  async (mode) => {
    const { page } = await openWorkbench({
      files: { 'README.md': '# Notes\n\nWords.\n\n## More\n\nLast' },
      address: '/?file=README.md',
    });
    await page.click(`#mode-${mode}`);
    const surface = mode === 'live' ? '.cm-content' : '#document-content';
    await page.waitForSelector(`${surface}:focus`);
    await page.keyboard.press('Control+End');
    // The first press takes the button away, and a menu closes when a dialog opens.
    await page.dblclick('#document-outline-toggle');
    await page.click('#document-actions-more');
    await page.click('#document-new');
    await page.keyboard.press('Escape');
    expect(await page.locator(`${surface}:focus`).count()).toBe(1);
    let written = 'Last';
    await pressAll(page, async (name) => {
      if (await page.locator(COVERS).count()) await page.keyboard.press('Escape');
      expect(await page.locator(`${surface}:focus`).count(), name).toBe(1);
      if (mode === 'preview') return;
      await page.keyboard.type('.');
      written += '.';
      expect(await page.textContent('.cm-line:last-child'), name).toBe(written);
    });
  },
);

test('keys stay where they are, whichever button of the mouse is pressed beside what is open', async () => {
  const { page, git } = await openWorkbench({
    files: { 'README.md': '# Notes\n\nLast' },
    address: '/?file=README.md',
  });
  const { keyboard, mouse } = page;
  await git('checkout', '--quiet', '--detach');
  await page.click('#mode-live');
  await page.waitForSelector('.cm-content:focus');
  await keyboard.press('Control+End');
  const pressIn = async (selector: string, button: 'left' | 'middle' | 'right') => {
    const { x = 0, y = 0 } = (await page.locator(selector).boundingBox()) ?? {};
    await mouse.click(x + 3, y + 3, { button });
  };
  // The notice goes with the first letter.
  await page.click('#branch-status');
  let written = 'Last';
  for (const button of ['left', 'middle', 'right'] as const) {
    // The first one closes a dialog, and selects its words.
    if (button !== 'left') {
      await page.click('#document-new');
      await pressIn('#app-dialog', button);
      await pressIn('#app-dialog-card', button);
      await keyboard.type('Plan');
      expect(await page.inputValue('[data-dialog-field]')).toBe('Plan');
      await keyboard.press('Escape');
    }
    await page.click('#document-actions-more');
    await pressIn('#file-action-menu', button);
    await keyboard.press('ArrowDown');
    await keyboard.press('Escape');
    // It rests: there is no way back.
    await pressIn('#history-back', button);
    await keyboard.type('.');
    written += '.';
    expect(await page.textContent('.cm-line:last-child'), button).toBe(written);
  }
});

test('the middle button pastes only into what it is pressed on', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': 'Notes\n\n| cell |\n| --- |\n' },
    address: '/?file=README.md',
  });
  const filter = page.locator('#tree-filter');
  const position = { x: 9, y: 9 };
  // On Linux what is selected is what the button pastes.
  await page.dblclick('#document-content p', { position });
  await filter.focus();
  await page.click('.document-tab', { button: 'middle' });
  expect(await filter.inputValue()).toBe('');
  await filter.click({ button: 'middle' });
  expect(await filter.inputValue()).toBe('Notes');
  await filter.fill('');
  await page.click('#mode-live');
  await page.dblclick('.cm-line', { position });
  await page.keyboard.press('Home');
  await page.click('.cm-content th', { button: 'middle' });
  await page.click('.document-tab', { button: 'middle' });
  expect(await page.textContent('.cm-line')).toBe('Notes');
  await page.click('.cm-line', { button: 'middle', position });
  expect(await page.textContent('.cm-line')).toMatch(/^N.*Notes.*s$/);
  await page.dblclick('.cm-content th');
  const cell = page.locator('.cm-live-table-cell-editor');
  await cell.click({ button: 'middle' });
  expect(await cell.inputValue()).toBe('cellcell');
});

const ROW = `${'| cell '.repeat(6)}|\n`;
/** What hears of a press before all others, and what is edited by two. */
const BENEATH = {
  table: `${ROW}${'|---'.repeat(6)}|\n${ROW.repeat(40)}`,
  diagram: `\`\`\`mermaid\nflowchart TD\nA-->B-->C-->D-->E-->F-->G\n\`\`\`\n`,
};

test.for(['table', 'diagram'] as const)(
  'a double click is for what its first press hit, not for a %s beneath',
  async (kind) => {
    const others = Array.from({ length: 40 }, (_, index) => [`${index}.md`, '']);
    const { page, root } = await openWorkbench({
      files: { 'README.md': `Begin.\n\n${BENEATH[kind]}`, ...Object.fromEntries(others) },
      address: '/?file=README.md',
    });
    await page.click('#mode-live');
    if (kind === 'diagram') await page.waitForSelector('.cm-content [data-mermaid-viewport] svg');
    await page.click('.cm-line:has-text("Begin.")');
    await page.keyboard.press('End');
    await page.dblclick('#document-new');
    await page.dblclick('#app-dialog-cancel');
    // Below this one are files.
    await page.dblclick('#agent-context-toggle');
    await page.dblclick('#agent-context-close');
    await page.keyboard.type(' Here.');
    await page.dblclick('#document-new');
    await page.keyboard.type('Plan');
    await page.dblclick('#app-dialog-confirm');
    await page.keyboard.type('We begin.');
    const text = (file: string) => readFile(path.join(root, file), 'utf8');
    await expect.poll(() => text('Plan.md')).toContain('We begin.');
    expect(await text('README.md')).toBe(`Begin. Here.\n\n${BENEATH[kind]}`);
  },
);
