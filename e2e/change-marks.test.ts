import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const COMMITTED = `Intro text.

# Notes

Gone paragraph.

## Two

- one
- two

\`\`\`js
let a;
let b;
\`\`\`

Last gone.
`;
const WRITTEN = `Intro words.

# Notes

## Two

- one
- new
- two

\`\`\`js
let a;
let c;
\`\`\`
`;

test('a reader sees what is unpublished, and on demand what is gone', async () => {
  const files = { 'README.md': COMMITTED, 'b.md': 'One.\n\nGone.\n\nThree.\n' };
  const { page, write, git } = await openWorkbench({ files });
  await write('README.md', WRITTEN);
  await page.waitForSelector('.document-change-content');
  const marked = () =>
    page.$$eval('[data-document-change-preview]', (elements) =>
      elements.map((element) => [
        element.tagName,
        (element.querySelector('.source-block-content') ?? element).textContent?.trim(),
        element.getAttribute('data-document-change-kind'),
      ]),
    );
  await expect.poll(marked).toEqual([
    ['DIV', 'Intro words.', 'modified'],
    ['DIV', 'Two', 'modified'],
    ['LI', 'new', 'added'],
    ['SPAN', 'let c;', 'modified'],
  ]);
  const buttons = page.locator('.source-line-button.is-document-change');
  await expect.poll(() => buttons.allTextContents()).toEqual(['1', '5', '8', '13']);
  await expect
    .poll(() => page.locator('.outline-link.has-document-change').allTextContents())
    .toEqual(['Document start', 'Two']);
  await page.setViewportSize({ width: 1440, height: 300 });
  const content = page.locator('#document-content');
  await content.evaluate((element) => element.scrollTo(0, 100));
  await page.click('.document-start');
  await expect.poll(() => content.evaluate(({ scrollTop }) => scrollTop)).toBe(0);

  // A deleted line that is empty is so for whoever copies it, too.
  await page.click('#document-deletions-toggle');
  const gone = page
    .locator('#document-content')
    .locator('.document-preview-deleted-inline, .document-preview-deleted-line, h2, pre');
  await expect
    .poll(() => gone.allTextContents())
    .toEqual(['text', 'Gone paragraph.', '', 'Two', 'b', 'let a;\nlet c;\n', '', 'Last gone.']);
  await page.click('#document-deletions-toggle');
  await expect.poll(() => page.locator('[data-document-deleted-preview]').count()).toBe(0);
  await write('README.md', COMMITTED);
  await page.waitForSelector('#document-deletions-toggle', { state: 'hidden' });
  await expect.poll(marked).toEqual([]);

  await write('README.md', WRITTEN);
  await expect.poll(marked).toHaveLength(4);
  await git('commit', '--quiet', '--all', '--message', 'By an agent');
  await expect.poll(marked).toEqual([]);

  // The text that is gone stood before a blank line.
  await write('b.md', 'One!\n\nThree.\n');
  await page.click('[data-tree-path="b.md"]');
  await expect.poll(marked).toEqual([
    ['DIV', 'One!', 'modified'],
    ['DIV', 'Three.', 'modified'],
  ]);
});

test('what lost a line is marked, and not what stands below', async () => {
  const cases = [
    ['One\ntwo.\n\nThree.\n', 'One\n\nThree.\n', ['One']],
    ['One\ntwo.\n\nThree.\n', 'One two.\n\nThree.\n', ['One two.']],
    ['One.\n\nTwo.\n\nThree.\n', 'One. Two.\n\nThree.\n', ['One. Two.']],
    ['One\ntwo.\n\nGone.\n\nThree.\n', 'One\n\nThree.\n', ['One', 'Three.']],
    ['```\none\n\ntwo\n```\n\nThree.\n', '```\none\n```\n\nThree.\n', ['one']],
    ['- One\n- two\n  old\n\n- Three\n', '- One\n- two\n  new\n\n- Three\n', ['two new']],
  ] as const;
  const files = Object.fromEntries(cases.map(([committed], index) => [`${index}.md`, committed]));
  const { page, write } = await openWorkbench({ files });
  const marked = page.locator(
    '.document-change-content > .source-block-content, .source-block-content .document-change-content',
  );
  for (const [index, [, written, expected]] of cases.entries()) {
    await write(`${index}.md`, written);
    await page.click(`[data-tree-path="${index}.md"]`);
    await expect.poll(() => marked.allInnerTexts()).toEqual(expected);
  }
});
