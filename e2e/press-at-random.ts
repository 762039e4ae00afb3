import type { Page } from 'playwright';
import { type Random, randomFrom } from './random-steps.js';

const WORDS = 4;

/** What a hand does between writing. */
interface Step {
  readonly name: string;
  /** Whether the keys may be for nobody afterwards, so that no cursor is seen. */
  readonly leavesText?: boolean;
  /** Tells whether it has put the keys anywhere. */
  readonly run: (page: Page) => Promise<boolean | void>;
}

/** What somebody sees of where their next word will stand. */
interface Sight {
  readonly text: string;
  /** `other` is a field beside the text; `none` where nothing takes words. */
  readonly place: 'text' | 'cell' | 'other' | 'none';
  /** The selected stretch of the text, or the line of the cell. */
  readonly from: number;
  readonly to: number;
  /** What an open cell holds. */
  readonly cell: string;
  readonly isInSight: boolean;
  /** Whether tools show that something else than words was pressed. */
  readonly isMarked: boolean;
}

/** Runs in the page. */
function look(): Sight {
  const content = document.querySelector('.cm-content');
  // The editor's own way to its state.
  const { view } = Reflect.get(content ?? {}, 'cmTile').root;
  const { doc, selection } = view.state;
  const { activeElement: active } = document;
  const toolbars = Array.from(document.querySelectorAll('.live-edit-toolbar'));
  const isMarked = toolbars.some((toolbar) => toolbar.checkVisibility());
  const { from, to, head } = selection.main;
  const seen = { text: doc.toString(), from, to, cell: '', isInSight: true, isMarked };
  if (!content?.contains(active)) {
    return { ...seen, place: active?.matches('input, textarea, select') ? 'other' : 'none' };
  }
  const cell = document.querySelector<HTMLElement>('.cm-live-table :is(.is-editing, .is-selected)');
  if (cell) {
    const preview = cell.closest<HTMLElement>('.cm-live-block-preview');
    const row = Number(cell.dataset['liveTableRow']);
    const number = Number(preview?.dataset['liveBlockStart']) + (row === 0 ? 0 : row + 1);
    const line = doc.line(number);
    const value = cell.querySelector('textarea')?.value ?? '';
    return { ...seen, place: 'cell', from: line.from, to: line.to, cell: value };
  }
  const isCursorSeen = document.querySelector('.cm-cursorLayer')?.checkVisibility();
  if (active !== content || !isCursorSeen) return { ...seen, place: 'none' };
  const cursor = view.coordsAtPos(head);
  const { top, bottom, height } = view.scrollDOM.getBoundingClientRect();
  // It may stand below what was pressed, which can be high.
  const isInSight = cursor !== null && cursor.top > top - height && cursor.top < bottom + height;
  return { ...seen, place: 'text', isInSight };
}

/** Beside the fences of the frontmatter, words go where they do no harm. */
const LINE = '.cm-line:not(.cm-live-frontmatter)';

const THINGS = [
  ['line', LINE],
  ['words', `${LINE} span`],
  ['link', '.cm-live-link-text'],
  ['field', '.cm-live-frontmatter-token'],
  ['cell', '.cm-live-table :is(td, th)'],
  ['picture', '.cm-content [data-tessen-image]'],
  ['diagram', '.cm-live-block-preview [data-mermaid-viewport]'],
  ['component', '.cm-live-block-preview-mdx .cm-live-block-preview-card'],
  ['block', '.cm-live-block-preview:not(.cm-live-block-preview-mermaid)'],
  ['button', '.cm-live-block-preview [data-mermaid-action]'],
] as const;

const BUTTONS = ['left', 'left', 'left', 'right', 'middle'] as const;

function choose<Item>(random: Random, items: readonly Item[]): Item {
  const item = items[Math.floor(random() * items.length)];
  if (item === undefined) throw new Error('There is nothing to choose from.');
  return item;
}

/** Somewhere on one of the things that are in sight, after the text was scrolled to a part of it. */
async function placeOn(
  page: Page,
  selector: string,
  part: number | null,
  random: Random,
): Promise<{ readonly x: number; readonly y: number } | undefined> {
  const boxes = await page.evaluate(
    async ([things, scrolled]) => {
      const scroller = document.querySelector('.cm-scroller') ?? document.body;
      const height = scroller.scrollHeight - scroller.clientHeight;
      if (scrolled !== null) scroller.scrollTop = scrolled * height;
      for (let frames = 0; frames < 4; frames += 1) await new Promise(requestAnimationFrame);
      const area = scroller.getBoundingClientRect();
      return Array.from(document.querySelectorAll(things), (thing) => {
        const { left, right, top, bottom } = thing.getBoundingClientRect();
        return { left, right, top: Math.max(top, area.top), bottom: Math.min(bottom, area.bottom) };
      }).filter(({ top, bottom }) => bottom - top > 10);
    },
    [selector, part] as const,
  );
  const box = boxes[Math.floor(random() * boxes.length)];
  if (!box) return undefined;
  const { left, right, top, bottom } = box;
  return { x: left + 2 + random() * (right - left - 4), y: (top + bottom) / 2 };
}

function pressThing(random: Random): Step {
  const [name, selector] = choose(random, THINGS);
  const button = choose(random, BUTTONS);
  const [seed, scrolled] = [random() * 1e9, random()];
  return {
    name: `${button} press on ${name}`,
    // A diagram is moved by it, and beside previews nothing is.
    leavesText: name === 'diagram' || name === 'block',
    async run(page) {
      if (button !== 'left' || name === 'button') {
        // These leave the cursor where it is, so that has to stay in sight.
        const place = await placeOn(page, selector, null, randomFrom(seed));
        if (place) await page.mouse.click(place.x, place.y, { button });
        return false;
      }
      // Far things are not drawn, and some may be gone.
      const tries = [
        [selector, scrolled],
        [selector, 0],
        [selector, 1],
        [LINE, 1],
      ] as const;
      for (const [things, part] of tries) {
        const place = await placeOn(page, things, part, randomFrom(seed));
        if (!place) continue;
        await page.mouse.click(place.x, place.y);
        return true;
      }
      return false;
    },
  };
}

/** Answers what a step asks, or not. */
async function leaveDialogs(page: Page, answer: string): Promise<void> {
  await page.waitForTimeout(50);
  while (await page.isVisible('#app-dialog')) {
    if (answer === 'Cancel') await page.click('#app-dialog-cancel');
    else await page.keyboard.press(answer);
    answer = 'Escape';
    await page.waitForTimeout(50);
  }
}

const TOOLS = '.live-edit-toolbar :is(button:not([data-link-action^=open]), select):visible';

function pressTool(random: Random): Step {
  const [index, answer] = [random(), choose(random, ['Enter', 'Enter', 'Cancel', 'Escape'])];
  return {
    name: `tool ${index.toFixed(2)} ${answer}`,
    async run(page) {
      const tools = await page.locator(TOOLS).all();
      const tool = tools[Math.floor(index * tools.length)];
      if (await tool?.evaluate((element) => element.matches('select'))) {
        await tool?.focus();
        await tool?.selectOption({ index: 1 });
      } else await tool?.click();
      await leaveDialogs(page, answer);
    },
  };
}

const keys = (...pressed: readonly string[]): Step => ({
  name: pressed.join(' '),
  async run({ keyboard }) {
    for (const key of pressed) await keyboard.press(key);
  },
});

const find = (word: string, ...after: readonly string[]): Step =>
  keys('Control+f', ...word.split(''), ...after);

const command = (key: string): Step => ({
  name: `command ${key}`,
  async run(page) {
    await page.keyboard.press('/');
    await page.waitForTimeout(100);
    if (await page.isVisible('.cm-tooltip-autocomplete')) await page.keyboard.press(key);
    await leaveDialogs(page, 'Escape');
  },
});

const OTHERS: readonly Step[] = [
  { ...keys('Escape'), leavesText: true },
  { ...keys('Tab'), leavesText: true },
  keys('Control+z'),
  keys('Control+z'),
  keys('Control+y'),
  find('words', 'Enter', 'Escape'),
  find('one', 'Escape'),
  command('Enter'),
  command('Tab'),
  {
    name: 'menu',
    leavesText: true,
    async run(page) {
      await page.click('#document-actions-more');
      await page.keyboard.press('Escape');
    },
  },
  {
    name: 'deletions',
    async run(page) {
      const toggle = page.locator('#document-deletions-toggle');
      if (await toggle.isVisible()) await toggle.click();
    },
  },
];

function randomStep(random: Random): Step {
  const kind = random();
  if (kind < 0.5) return pressThing(random);
  return kind < 0.7 ? pressTool(random) : choose(random, OTHERS);
}

/** Where blocks need lines between them, the editor adds these. */
const lettersOf = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, '');

/** What is wrong with a word that was typed; null when it stands where it was expected, if anywhere. */
function faultOf(word: string, before: Sight, after: string): string | null {
  const { text, place, from, to, cell } = before;
  const at = after.indexOf(word);
  // A field of a toolbar may have written something of its own.
  if (place === 'other') return at < 0 ? null : 'written beside its field';
  if (place === 'none') return after === text ? null : 'written without a cursor';
  if (at < 0) return `lost in the ${place}`;
  if (!before.isInSight) return 'written out of sight';
  const [start, end] = [text.slice(0, from), text.slice(to)];
  if (place === 'text') {
    const around = [after.slice(0, at), after.slice(at + word.length)].map(lettersOf);
    return around.join() === [start, end].map(lettersOf).join() ? null : 'not at the cursor';
  }
  const line = after.slice(from, after.length - end.length);
  const isRest = after.startsWith(start) && after.endsWith(end);
  return isRest && line.replace(word, '').includes(cell) ? null : 'not in the cell';
}

/** Presses this and that, and says which word first went elsewhere than was seen before. */
export async function pressAtRandom(page: Page, seed: number): Promise<string | null> {
  const random = randomFrom(seed);
  const names: string[] = [];
  let mayBeNowhere = true;
  for (let count = 0; count < WORDS; count += 1) {
    for (let steps = Math.floor(random() * 3); steps >= 0; steps -= 1) {
      const step = randomStep(random);
      names.push(step.name);
      const isPressed = await step.run(page);
      await page.waitForTimeout(150);
      mayBeNowhere = step.leavesText === true || (mayBeNowhere && !isPressed);
    }
    const before = await page.evaluate(look);
    const word = `Typed${count}`;
    await page.keyboard.type(word);
    // It closes a cell.
    if (before.place === 'cell') await page.keyboard.press('Enter');
    const { text } = await page.evaluate(look);
    const isNowhere = before.place === 'none' && !before.isMarked && !mayBeNowhere;
    const fault = isNowhere ? 'no place to write' : faultOf(word, before, text);
    if (fault) return `${fault}: ${names.join(', ')}, ${word}`;
  }
  return null;
}

/** The text that the page has, and that the file is to have. */
export const writtenText = async (page: Page): Promise<string> => (await page.evaluate(look)).text;
