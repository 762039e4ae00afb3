import { readFile } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';
import { changeOf, editAtRandom } from './edit-at-random.js';
import { openEditorPage } from './editor-page.js';

/** By hand: `SEED=1000 SEEDS=200 npx vitest run e2e/random-editing`. */
const FIRST_SEED = Number(process.env['SEED'] ?? 1);
const SEEDS = Number(process.env['SEEDS'] ?? 9);

const TABLE = '| Name | Value |\n| --- | ---: |\n| **first** | `a|b` |\n| second | 2 |';

const EVERYTHING = `---
title: Plan
owner: Ana
---

# Plan for the **autumn**

See [the notes](notes.md) and \`code\`.

1. one
   - nested
2. two

${TABLE}

> quoted
> twice

\`\`\`mermaid
flowchart LR
  A --> B
\`\`\`
<DecisionBox
  title="Use one editor"
>
label,value
Decision,One
</DecisionBox>

![a picture](picture.png)
${TABLE}
`;

/** As people write them by hand: nested by a step of their own, and loosely. */
const LISTS = ['  ', '   ', '    ', '\t'].map(
  (step) => `# Lists

Before the list

1. first
${step}- nested **bold**
${step}${step}- deeper [link](a.md)
${step}- again

${step}  a paragraph
2. second
3. third

Between the lists

- [ ] open task
- [x] done task
${step}- [ ] its part

> quoted text
>
> - in the quote
> - another

---

- one

- two

After the list
`,
);

const DOCUMENTS = [
  EVERYTHING,
  ...LISTS,
  `${TABLE}\n\n${TABLE}`,
  await readFile('README.md', 'utf8'),
  await readFile('docs/architecture.md', 'utf8'),
];

test(
  'random editing changes only what it is meant for, and can be undone',
  async () => {
    const { page, browser, errors } = await openEditorPage();
    onTestFinished(() => browser.close());
    const faults: string[] = [];
    for (let seed = FIRST_SEED; seed < FIRST_SEED + SEEDS; seed += 1) {
      const fault = await editAtRandom(page, DOCUMENTS[seed % DOCUMENTS.length] ?? '', seed);
      if (fault)
        faults.push(`seed ${seed}, ${fault.steps.join()}: ${fault.what}\n${changeOf(fault)}`);
      expect(errors, `seed ${seed}`).toEqual([]);
    }
    expect(faults.join('\n\n')).toBe('');
  },
  60_000 + SEEDS * 60_000,
);
