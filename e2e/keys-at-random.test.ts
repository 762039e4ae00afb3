import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { expect, test } from 'vitest';
import { pressAtRandom, writtenText } from './press-at-random.js';
import { openWorkbench } from './workbench.js';

/** By hand: `SEED=1000 SEEDS=200 npx vitest run e2e/keys-at-random`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const SEEDS = Number(process.env['SEEDS'] ?? 12);

const FILLER = Array.from({ length: 25 }, (_, index) => `Line ${index} of many.\n`).join('\n');

const COMMITTED = `---
title: Alpha
status: open
last_updated: 2026-01-02
---

# Plan

First words with **bold ones** and [a link](other.md) and \`some code\`.

This paragraph goes.

1. One item
   - with a part
2. Another item

> Quoted words
> on two lines

| Name | Value |
| --- | --- |
| **first** | one |
| second | two |

<picture>

${FILLER}
<Chart type="bar" x="month" series="visits">
month,visits
Jan,10
Feb,30
</Chart>

Between the blocks.

\`\`\`mermaid
flowchart LR
  A[Write] --> B[Publish]
\`\`\`

<DecisionBox status="accepted">
One editor.
</DecisionBox>

Last words.
`;

const WRITTEN = COMMITTED.replace('This paragraph goes.\n\n', '').replace(
  'Between the',
  'Between all the',
);

const RULES = {
  basicFields: ['title', 'status', 'last_updated', 'owner'],
  fieldValues: { status: ['open', 'closed'] },
};

/** Wide enough to be pressed. */
const PICTURE =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 5 2" width="200" height="80"/>';

test(
  'after any press, what is typed stands where the cursor is seen',
  async () => {
    const seeds = Array.from({ length: SEEDS }, (_, index) => FIRST_SEED + index);
    const withPicture = (text: string) => text.replace('<picture>', '![a picture](picture.svg)');
    const { page, origin, root, write } = await openWorkbench({
      files: {
        'picture.svg': PICTURE,
        'other.md': '# Other\n',
        'docs/frontmatter-rules.json': JSON.stringify(RULES),
        ...Object.fromEntries(seeds.map((seed) => [`${seed}.md`, withPicture(COMMITTED)])),
      },
    });
    const faults: string[] = [];
    for (const seed of seeds) {
      const file = `${seed}.md`;
      await write(file, withPicture(WRITTEN));
      await page.goto(`${origin}/?file=${file}`);
      await page.waitForFunction(() => !document.querySelector('#workbench-loading'));
      await page.click('#mode-live');
      await page.waitForSelector('.cm-line');
      const fault = await pressAtRandom(page, seed);
      if (fault) faults.push(`seed ${seed}: ${fault}`);
      const text = await writtenText(page);
      await expect.poll(() => readFile(path.join(root, file), 'utf8')).toBe(text);
    }
    expect(faults.join('\n\n')).toBe('');
  },
  60_000 + SEEDS * 60_000,
);
