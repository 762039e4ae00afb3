import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { openWorkbench } from './workbench.js';

const FILES = ['a.md', 'b.md'];
const TEXT = '# Notes\n\nOne.\n\nTwo.\n\nThree.\n';

function randomNumbers(seed: number) {
  let state = seed;
  return (limit: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}

test.each([8])(
  'two pages and a program write at random (%i), and no word is lost unseen',
  async (seed) => {
    const random = randomNumbers(seed);
    const { page, browser, origin, root } = await openWorkbench({
      files: Object.fromEntries(FILES.map((file) => [file, TEXT])),
      address: '/?file=a.md',
    });
    const other = await browser.newPage();
    await other.goto(`${origin}/?file=a.md`);
    const pages = [page, other];
    for (const writer of pages) {
      await writer.click('#mode-source');
      // Where a text is not saved they stay, and choose first.
      const stay = writer.getByRole('button', { name: 'Stay' });
      await writer.addLocatorHandler(stay, () => stay.click());
    }

    const words: string[] = [];
    /** What the file held, or the writer gave up, when they chose between two versions. */
    const seen: string[] = [];
    const newWord = () => {
      words.push(`word${words.length}.`);
      return words.at(-1) ?? '';
    };
    const editorText = async (writer: Page) =>
      (await writer.locator('.cm-line').allTextContents()).join('\n');

    const type = async (writer: Page) => {
      await writer.locator('.cm-line').nth(random(7)).click();
      await writer.keyboard.press('End');
      await writer.keyboard.type(` ${newWord()}`);
    };
    const choose = async (writer: Page) => {
      if (!(await writer.locator('#unsaved-text-compare').isVisible())) return;
      await writer.click('#unsaved-text-compare');
      seen.push(await writer.inputValue('.file-version'), await editorText(writer));
      await writer.click(random(2) ? '#app-dialog-confirm' : '.file-version-choice button');
    };
    const open = async (writer: Page) => {
      await writer.click(`[data-tree-path="${FILES[random(2)]}"]`);
    };
    const writeBeside = () => {
      const file = path.join(root, FILES[random(2)] ?? '');
      const lines = readFileSync(file, 'utf8').split('\n');
      lines[random(lines.length)] += ` ${newWord()}`;
      writeFileSync(file, lines.join('\n'));
    };

    for (let step = 0; step < 14; step += 1) {
      const writer = pages[random(2)] ?? page;
      const action = [type, type, type, choose, open, writeBeside][random(6)] ?? type;
      await action(writer);
      await writer.waitForTimeout([0, 0, 100, 600][random(4)] ?? 0);
    }
    const isSaved = async (writer: Page) => {
      await choose(writer);
      return writer.locator('#unsaved-text-notice').isHidden();
    };
    for (const writer of [...pages, ...pages]) {
      await writer.waitForTimeout(700);
      await expect.poll(() => isSaved(writer)).toBe(true);
    }
    const found = [...FILES.map((file) => readFileSync(path.join(root, file), 'utf8')), ...seen];
    expect(words.filter((word) => !found.some((text) => text.includes(word)))).toEqual([]);
  },
);
