import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { randomFrom } from './random-steps.js';
import { openWorkbench } from './workbench.js';

const FILES = ['README.md', 'plan.md', 'team.md', 'log.md'] as const;

test.each([12, 34])(
  'each word stands once, in the document that was asked for, however late any comes (%i)',
  async (seed) => {
    const random = randomFrom(seed);
    const oneOf = <Choice>(choices: readonly [Choice, ...Choice[]]): Choice =>
      choices[Math.floor(random() * choices.length)] ?? choices[0];
    const { page, root } = await openWorkbench({
      files: Object.fromEntries(FILES.map((file) => [file, `# ${file}\n`])),
    });
    const { keyboard } = page;
    await page.click('#mode-live');
    await page.waitForSelector('.cm-content');
    await page.route('**/api/document?*', async (route) => {
      if (route.request().method() === 'GET') await delay(oneOf([0, 100, 400, 1200]));
      // The test may be over by then.
      await route.fallback().catch(() => undefined);
    });

    const clickFile = async (modifiers: 'Control'[]) => {
      // Many people click everything twice.
      const clickCount = oneOf([1, 2]);
      await page.click(`[data-tree-path="${oneOf(FILES)}"]`, { modifiers, clickCount });
      await keyboard.press('Control+l');
    };
    const steps = [
      () => keyboard.press('Control+Tab'),
      () => keyboard.press('Control+Shift+Tab'),
      () => keyboard.press('Control+BracketLeft'),
      () => keyboard.press('Control+BracketRight'),
      () => clickFile([]),
      () => clickFile(['Control']),
      async () => {
        if ((await page.locator('.document-tab').count()) > 1) await keyboard.press('Control+w');
      },
    ] as const;

    const expected: Record<string, string | null> = {};
    for (let step = 0; step < 14; step += 1) {
      await oneOf(steps)();
      const word = `x${step}y`;
      const activeTab = page.locator('.document-tab.is-active');
      expected[word] = await activeTab.getAttribute('data-document-tab-path');
      await keyboard.type(word);
      await page.waitForTimeout(oneOf([0, 0, 200, 700]));
    }
    const found = () => {
      const texts = FILES.map((file) => readFileSync(path.join(root, file), 'utf8'));
      const places = (word: string) =>
        FILES.flatMap(
          (file, index) =>
            texts[index]
              ?.split(word)
              .slice(1)
              .map(() => file) ?? [],
        );
      return Object.fromEntries(Object.keys(expected).map((word) => [word, places(word).join()]));
    };
    await expect.poll(found).toEqual(expected);
  },
);
