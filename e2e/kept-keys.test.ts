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
