import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = {
  'README.md': '# Team notes\n\nSee [the plan](docs/plan.md#part-30).\n',
  'docs/plan.md': `# Plan\n\n${Array.from({ length: 60 }, (_, index) => `## Part ${index + 1}\n\nText.\n`).join('\n')}`,
  'docs/setup.md': '# Setup\n',
};

test('a reader follows a link, goes back, reloads, and sees what changes on disk', async () => {
  const { page, write, origin } = await openWorkbench({ files: FILES });
  const heading = page.locator('#document-content h1');
  const tab = page.locator('.document-tab');
  expect(await heading.textContent()).toBe('Team notes');

  await page.click('text=the plan');
  await page.waitForSelector('#document-content h1:text("Plan")');
  expect(await tab.allTextContents()).toEqual(['plan.md×']);
  expect(page.url()).toBe(`${origin}/?repo=notes&file=docs%2Fplan.md`);

  await page.click('#history-back');
  await page.waitForSelector('#document-content h1:text("Team notes")');
  await page.click('#history-forward');
  await page.waitForSelector('#document-content h1:text("Plan")');

  await page.locator('#document-content').evaluate((content) => content.scrollTo(0, 900));
  await write('docs/plan.md', `${FILES['docs/plan.md']}\n## New\n`);
  await page.waitForSelector('#document-content h2:text("New")', { state: 'attached' });
  expect(await page.locator('#document-content').evaluate(({ scrollTop }) => scrollTop)).toBe(900);

  await page.reload();
  await page.waitForSelector('#document-content h1:text("Plan")');
  expect(await tab.allTextContents()).toEqual(['plan.md×']);
});
