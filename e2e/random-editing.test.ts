import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import { openEditorPage } from './editor-page.js';

/** By hand: `EDITING_SECONDS=600 EDITING_SEED=1000 npx vitest run e2e/random-editing`. */
const SECONDS = Number(process.env['EDITING_SECONDS'] ?? 6);
const FIRST_SEED = Number(process.env['EDITING_SEED'] ?? 1);
const STEPS = 60;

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

const DOCUMENTS = [
  EVERYTHING,
  `${TABLE}\n\n${TABLE}`,
  await readFile('README.md', 'utf8'),
  await readFile('docs/architecture.md', 'utf8'),
];

const KEYS = String.raw`
  a B Space | \ - # * [ > 1 . / < Enter Enter Backspace Backspace Delete Delete Tab Shift+Tab Escape
  ArrowUp ArrowDown ArrowLeft ArrowRight Home End PageDown PageUp Control+Home Control+End
  Shift+ArrowUp Shift+ArrowDown Shift+ArrowLeft Shift+End Control+Backspace Control+Delete
  Control+z Control+y ${'`'}
`
  .trim()
  .split(/\s+/);

type Random = () => number;

/** Numbers from 0 to 1 that are the same for the same seed. */
function randomFrom(seed: number): Random {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let value = Math.imul(state ^ (state >>> 15), 1 | state);
    value = (value + Math.imul(value ^ (value >>> 7), 61 | value)) ^ value;
    return ((value ^ (value >>> 14)) >>> 0) / 2 ** 32;
  };
}

interface Step {
  readonly name: string;
  /** May lead anywhere in the text. */
  readonly isUndo?: boolean;
  readonly isTyped?: boolean;
  /** Takes selected text along. */
  readonly isDrag?: boolean;
  readonly run: (page: Page) => Promise<void>;
}

function randomStep(random: Random): Step {
  const pick = <Item>(items: readonly Item[]): Item | undefined =>
    items[Math.floor(random() * items.length)];
  const point = () => [Math.round(150 + random() * 800), Math.round(random() * 800)] as const;
  const kind = random();
  if (kind < 0.2) {
    const [x, y] = point();
    return { name: `click ${x},${y}`, run: (page) => page.mouse.click(x, y) };
  }
  if (kind < 0.25) {
    const [[x, y], [toX, toY]] = [point(), point()];
    return {
      name: `drag ${x},${y} to ${toX},${toY}`,
      isDrag: true,
      async run({ mouse }) {
        await mouse.move(x, y);
        await mouse.down();
        await mouse.move(toX, toY, { steps: 3 });
        await mouse.up();
      },
    };
  }
  if (kind < 0.32) {
    const index = random();
    return {
      name: `toolbar button ${index}`,
      async run(page) {
        const middle = await page.evaluate((place) => {
          const buttons = Array.from(document.querySelectorAll('.live-edit-toolbar button')).filter(
            (button) => button.checkVisibility(),
          );
          const box = buttons[Math.floor(place * buttons.length)]?.getBoundingClientRect();
          return box && { x: box.x + box.width / 2, y: box.y + box.height / 2 };
        }, index);
        if (middle) await page.mouse.click(middle.x, middle.y);
      },
    };
  }
  if (kind < 0.35) {
    const distance = Math.round((random() - 0.4) * 1500);
    return { name: `scroll ${distance}`, run: (page) => page.mouse.wheel(0, distance) };
  }
  const key = pick(KEYS) ?? 'a';
  const isUndo = /^Control\+[zy]$/.test(key);
  return {
    name: `key ${key}`,
    isUndo,
    isTyped: !isUndo,
    run: (page) => page.keyboard.press(key),
  };
}

interface Place {
  readonly text: string;
  /** The lines that the next step may change, counted from 0; what it shows as being edited. */
  readonly from: number;
  readonly to: number;
  /** Blocks whose lines are not shown. */
  readonly hidden: readonly string[];
  readonly isEditInSight: boolean;
  readonly isTextSelected: boolean;
}

/** What the editor shows as being edited: selected cells or a component, else the cursor's lines. */
async function placeOfEditing(page: Page): Promise<Place> {
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
  return page.evaluate(() => {
    const { view } = window;
    const { doc, selection } = view.state;
    const linesOf = ({ dataset }: HTMLElement) => ({
      first: Number(dataset['liveBlockStart']),
      last: Number(dataset['liveBlockEnd']),
    });
    const previews = Array.from(
      document.querySelectorAll<HTMLElement>('.cm-live-block-preview'),
      (preview) => ({
        ...linesOf(preview),
        isTable: preview.matches('.cm-live-block-preview-table'),
        isSelected: preview.matches('.is-selected, :has(.cm-live-table .is-selected, .is-editing)'),
      }),
    );

    const { from, to, head } = selection.main;
    const [first, last] = [doc.lineAt(from), doc.lineAt(to)];
    const selected = previews.find(({ isSelected }) => isSelected);
    const isHidden = (line: number) =>
      previews.some((preview) => preview.first <= line && line <= preview.last);
    // At its edges a line may be joined with the next words.
    const besides = (line: number, step: number) => {
      let next = line + step;
      while (next > 1 && next < doc.lines && doc.line(next).text.trim() === '') next += step;
      return isHidden(next) ? next - step : next;
    };
    const edited = selected ?? {
      first: from === first.from ? besides(first.number, -1) : first.number,
      last: to === last.to ? besides(last.number, 1) : last.number,
    };
    // What is typed before the frontmatter comes to stand below it.
    const frontmatter = last.number === 1 && /^---\n[^]*?\n---$/m.exec(doc.toString())?.[0];
    if (frontmatter) edited.last = frontmatter.split('\n').length + 1;
    const cursor = view.coordsAtPos(head);
    const { top, bottom } = view.scrollDOM.getBoundingClientRect();
    return {
      text: doc.toString(),
      isTextSelected: from < to,
      from: edited.first - 1,
      to: edited.last - 1,
      // The one that was just pressed turns into text.
      hidden: previews
        .filter(
          ({ isTable, last: end, first: begin }) =>
            isTable || end < first.number || begin > last.number,
        )
        .filter((preview) => preview !== selected && (from === to || preview.last < first.number))
        .map((preview) => doc.sliceString(doc.line(preview.first).from, doc.line(preview.last).to)),
      isEditInSight:
        selected !== undefined || (cursor !== null && cursor.bottom > top && cursor.top < bottom),
    };
  });
}

/** Enter in a numbered list counts the items below anew. */
function unnumbered(lines: readonly string[]): string {
  return lines.map((line) => line.replace(/^(\s*)\d+\./, '$1#.')).join('\n');
}

function expectOnlyPlaceChanged(place: Place, text: string, message: string): void {
  const before = place.text.split('\n');
  const after = text.split('\n');
  const [head, tail] = [before.slice(0, Math.max(0, place.from)), before.slice(place.to + 1)];
  expect(unnumbered(after.slice(0, head.length)), `above: ${message}`).toBe(unnumbered(head));
  expect(
    unnumbered(after.slice(Math.max(head.length, after.length - tail.length))),
    `below: ${message}`,
  ).toBe(unnumbered(tail));
  const lost = place.hidden.find((block) => !`\n${text}\n`.includes(`\n${block}\n`));
  expect(lost, `hidden: ${message}`).toBe(undefined);
}

async function editAtRandom(page: Page, seed: number): Promise<void> {
  const random = randomFrom(seed);
  const doc = DOCUMENTS[seed % DOCUMENTS.length] ?? '';
  await page.evaluate((text) => {
    window.editor.setMode('source');
    window.editor.setValue('');
    window.editor.setValue(text);
    window.editor.setMode('live');
    window.view.scrollDOM.scrollTop = 0;
    window.editor.focus();
  }, doc);

  let place = await placeOfEditing(page);
  const first = place.text;
  const names: string[] = [];
  for (let count = 0; count < STEPS; count += 1) {
    const step = randomStep(random);
    names.push(step.name);
    await step.run(page);
    const next = await placeOfEditing(page);
    const message = `seed ${seed}\n${names.join('\n')}`;
    const isAnywhere = step.isUndo || (step.isDrag && place.isTextSelected);
    if (!isAnywhere) expectOnlyPlaceChanged(place, next.text, message);
    if (step.isTyped && next.text !== place.text) {
      // The editor may scroll once more when it has measured what came into view.
      await expect
        .poll(async () => (await placeOfEditing(page)).isEditInSight, { message })
        .toBe(true);
    }
    place = next;
  }

  const undone = await page.evaluate(() => {
    const { editor, view, undo, redo } = window;
    editor.clearLiveContextSelection();
    // Steps that were undone at the end come back with the others.
    while (redo(view));
    const last = editor.getValue();
    while (undo(view));
    const firstText = editor.getValue();
    while (editor.getValue() !== last && redo(view));
    return { firstText, last, redone: editor.getValue() };
  });
  expect(undone.firstText, `undo of seed ${seed}`).toBe(first);
  expect(undone.redone, `redo of seed ${seed}`).toBe(undone.last);
}

test(
  'random editing changes only what it shows, and can be undone',
  async () => {
    const { page, browser, errors } = await openEditorPage();
    onTestFinished(() => browser.close());
    const end = Date.now() + SECONDS * 1000;
    for (let seed = FIRST_SEED; Date.now() < end; seed += 1) {
      await editAtRandom(page, seed);
      expect(errors, `seed ${seed}`).toEqual([]);
    }
  },
  (SECONDS + 60) * 1000,
);
