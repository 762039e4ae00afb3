import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

test('a search narrows the tree, and says why it found a file', async () => {
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n',
      'plans/2026/budget.md': '# Money\n',
      'plans/2026/hiring.md': '# Hiring\n',
      'logs/package-lock.json': '{}',
    },
  });
  const files = () => page.locator('.tree-file-label').allTextContents();
  await page.fill('#tree-filter', 'BUD');
  await expect.poll(files).toEqual(['budget.md']);
  await expect
    .poll(() => page.locator('mark.tree-search-match').allTextContents())
    .toEqual(['bud']);
  await page.press('#tree-filter', 'Enter');
  await page.waitForSelector('#document-content h1:text-is("Money")');

  // A folder that is found opens with all it holds.
  await page.fill('#tree-filter', '2026');
  await expect.poll(files).toEqual([]);
  await page.click('summary:has-text("2026")');
  await expect.poll(files).toEqual(['budget.md', 'hiring.md']);
  await page.fill('#tree-filter', 'package-lock');
  await expect.poll(files).toEqual(['package-lock.json']);
  await page.fill('#tree-filter', 'nothing');
  await expect
    .poll(() => page.locator('.sidebar-tree-empty').innerText())
    .toContain('No matching files');
  await page.fill('#tree-filter', '');
  await page.waitForSelector('[data-tree-path="README.md"]');
});

test('favorites are added, listed, and forgotten with their file', async () => {
  const { page, git } = await openWorkbench({
    files: { 'README.md': '# Team notes\n', 'docs/plan.md': '# Plan\n' },
    address: '/?file=docs/plan.md',
  });
  await git('checkout', '--quiet', '-b', 'empty');
  await git('rm', '-r', '--quiet', '--cached', 'docs');
  await git('commit', '--quiet', '-m', 'Begin anew');
  await git('checkout', '--quiet', '--force', 'main');
  await page.click('#document-favorite-toggle');
  await page.waitForSelector('#document-favorite-toggle[aria-pressed="true"]');
  await page.click('#sidebar-tab-favorites');
  await expect.poll(() => page.locator('.tree-file-label').allTextContents()).toEqual(['plan.md']);

  // On a branch without the file the favorite waits.
  await git('checkout', '--quiet', 'empty');
  await page.waitForSelector('.sidebar-tree-empty');
  await git('checkout', '--quiet', '--force', 'main');
  await page.waitForSelector('[data-tree-path="docs/plan.md"]');
  await git('rm', '--quiet', 'docs/plan.md');
  await page.waitForFunction(
    () => (localStorage.getItem('tessen-sidebar-favorites') ?? '') === '{}',
  );
});

test('documents are filtered by what stands in their frontmatter', async () => {
  const document = (type: string, snippet: string) =>
    `---\ntype: ${type}\nai_snippet: ${snippet}\n---\n\n# ${type}\n`;
  const { page, write } = await openWorkbench({
    files: {
      'docs/frontmatter-rules.json': JSON.stringify({
        types: ['plan', 'note'],
        rules: [{ suggestFields: ['ai_snippet'] }],
      }),
      'docs/a.md': document('plan', 'How we spend the money of the year'),
      'docs/b.md': document('note', 'Who sits where'),
      'docs/c.md': document('plan', 'Whom we look for'),
    },
  });
  const files = () => page.locator('.tree-file-label').allTextContents();
  await page.click('#frontmatter-filter-toggle');
  await page.focus('.frontmatter-filter-value:has-text("note")');
  // The choice follows the documents, and keeps the keyboard where it is.
  await write('docs/d.md', document('note', 'Who sat where'));
  await page.waitForSelector('.frontmatter-filter-value:focus:has-text("note2")');
  await page.click('.frontmatter-filter-value:has-text("plan")');
  await expect.poll(files).toEqual(['a.md', 'c.md']);
  await expect.poll(() => page.locator('.frontmatter-filter-chip').textContent()).toContain('plan');

  // The summary of a document is searched too, and shown where it decides.
  await page.fill('#tree-filter', 'money a');
  await expect.poll(files).toEqual(['a.md']);
  await expect
    .poll(() => page.locator('.tree-file-search-snippet').textContent())
    .toContain('the money of');
  // All of it can be read, also when the file has changed.
  await write('docs/a.md', `${document('plan', 'How we spend the money of the year')}More.\n`);
  await page.waitForSelector('[data-tree-path="docs/a.md"] > .is-modified');
  await page.hover('[data-tree-path="docs/a.md"]');
  await page.waitForSelector('#ui-tooltip:has-text("the money of the year")');
  await page.fill('#tree-filter', '');
  await page.click('[data-remove-frontmatter-key="type"]');
  await page.click('#frontmatter-filter-toggle');
  await page.keyboard.press('Escape');
  await expect.poll(() => page.locator('#frontmatter-filter-popover').isVisible()).toBe(false);
  // The folders are as they were before.
  await expect.poll(files).toEqual([]);
});

test('lines are gathered for an agent, also while they are typed', async () => {
  const { page } = await openWorkbench({
    files: { 'README.md': '# Team notes\n', 'docs/plan.md': '# Plan\n\nFirst.\n\nSecond.\n' },
    address: '/?file=docs/plan.md#L3-L5',
  });
  await page.click('#add-selection-agent-context');
  await expect
    .poll(() => page.locator('.agent-context-item-reference').allTextContents())
    .toEqual(['plan · L3–5']);
  await page.keyboard.press('Escape');
  await expect
    .poll(() => page.locator('#agent-context-toggle').getAttribute('aria-expanded'))
    .toBe('false');

  // The same lines again are the same item, with the text of now.
  await page.click('[data-mode="source"]');
  await page.click('.cm-line:has-text("First.")');
  await page.keyboard.press('Home');
  await page.keyboard.type('Very ');
  await page.click('.cm-lineNumbers :text-is("3")');
  await page.click('.cm-lineNumbers :text-is("5")', { modifiers: ['Shift'] });
  await page.click('#add-selection-agent-context');
  await page.click('#agent-context-copy');
  await page.context().grantPermissions(['clipboard-read']);
  await expect
    .poll(() => page.evaluate(() => navigator.clipboard.readText()))
    .toMatch(
      /^# Agent Context\n\nRepository: .*\n.*Branch: main\nRevision: .*\n\n> 3 \| Very First\.\n> 4 \|\n> 5 \| Second\.\n\nSource: docs\/plan\.md:L3-L5\n\n$/s,
    );

  await page.focus('[data-tree-path="docs/plan.md"]');
  await page.keyboard.press('F2');
  await page.fill('#app-dialog-input', 'agenda.md');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.document-tab:has-text("agenda.md")');
  await page.reload();
  await page.click('#agent-context-toggle');
  await page.click('.agent-context-item-open:has-text("agenda · L3–5")');
  await page.waitForFunction(() => location.hash === '#L3-L5');
  await page.click('.agent-context-item-remove');
  await expect.poll(() => page.locator('#agent-context-empty').isVisible()).toBe(true);
});

test('a gathered line is shown again, also below pictures that still load', async () => {
  const dot = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  const { page } = await openWorkbench({
    files: {
      'README.md': '# Team notes\n',
      'plan.md': `![Dot](dot.svg)\n${'\nText.\n'.repeat(60)}`,
      'dot.svg': dot,
    },
    address: '/?file=plan.md#L101',
  });
  await page.click('#add-selection-agent-context');
  await page.click('[data-tree-path="README.md"]');
  await page.waitForSelector('#document-content h1');
  await page.click('#agent-context-toggle');
  await page.click('.agent-context-item-open');
  await page.waitForSelector('#copy-toast:text("Located plan.md:L101")');
  await page.waitForSelector('#selection-popover', { state: 'visible' });
});
