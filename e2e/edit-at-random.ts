import type { Page } from 'playwright';
import { minimalDocumentChange } from '../src/client/source-editor/text-changes.js';
import { type Edited, harmDone } from './kept-blocks.js';
import { randomFrom, randomStep, type Step } from './random-steps.js';

const STEPS = 20;

interface Place extends Edited {
  /** Blocks that only their previews show. */
  readonly hidden: readonly string[];
  readonly isInPreview: boolean;
  readonly isInSight: boolean;
}

/** What the editor shows as being edited: selected cells or a component, else the cursor's place. */
async function placeOfEditing(page: Page): Promise<Place> {
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(resolve)));
  return page.evaluate(() => {
    const { view } = window;
    const { doc, selection } = view.state;
    const { head } = selection.main;
    const { from, to } = window.pressedSource(view.state) ?? selection.main;
    const previews = Array.from(
      document.querySelectorAll<HTMLElement>('.cm-live-block-preview'),
      (preview) => ({
        from: doc.line(Number(preview.dataset['liveBlockStart'])).from,
        to: doc.line(Number(preview.dataset['liveBlockEnd'])).to,
        isTable: preview.matches('.cm-live-block-preview-table'),
        isSelected: preview.matches('.is-selected, :has(.cm-live-table .is-selected, .is-editing)'),
      }),
    );
    const selected = previews.find(({ isSelected }) => isSelected);
    const hidden = previews.filter(
      (preview) =>
        preview !== selected &&
        // One that was just pressed turns into text.
        (preview.to < from || preview.from > to || (preview.isTable && from === to)),
    );
    const cursor = view.coordsAtPos(head);
    const { top, bottom } = view.scrollDOM.getBoundingClientRect();
    return {
      text: doc.toString(),
      from: selected?.from ?? from,
      to: selected?.to ?? to,
      hidden: hidden.map((preview) => doc.sliceString(preview.from, preview.to)),
      isInPreview: selected !== undefined,
      isInSight:
        selected !== undefined || (cursor !== null && cursor.bottom > top && cursor.top < bottom),
    };
  });
}

/** What is wrong after a step; null when it did only what it was meant for. */
function faultOf(step: Step, before: Place, { text }: Place): string | null {
  if (step.isAnywhere || text === before.text) return null;
  const lost = before.hidden.find((block) => !`\n${text}\n`.includes(`\n${block}\n`));
  // In a cell keys move and join nothing.
  const key = before.isInPreview ? '' : step.name;
  return lost ? `changed out of sight: ${lost}` : harmDone(before, key, text);
}

/** The editor may scroll once more when it has measured what came into view. */
async function comesIntoSight(page: Page): Promise<boolean> {
  for (let frames = 0; frames < 100; frames += 1) {
    if ((await placeOfEditing(page)).isInSight) return true;
  }
  return false;
}

/** A step that did more than it was meant for. */
interface Fault {
  readonly what: string;
  readonly steps: readonly string[];
  readonly before: Edited;
  readonly after: Edited;
}

/** The text after all was undone, and after all was done again. */
async function undoneAndRedone(page: Page): Promise<readonly string[]> {
  return page.evaluate(() => {
    const { editor, view, undo, redo } = window;
    editor.clearLiveContextSelection();
    // Steps that were undone at the end come back with the others.
    while (redo(view));
    const last = editor.getValue();
    while (undo(view));
    const first = editor.getValue();
    while (editor.getValue() !== last && redo(view));
    return [first, last, editor.getValue()];
  });
}

/** What a step has changed, with some of the text around it and "^" at both ends of its place. */
export function changeOf({ before, after }: Fault): string {
  const { from, to, insert } = minimalDocumentChange(before.text, after.text);
  const around = ({ text, ...edited }: Edited, end: number) =>
    [text.slice(0, edited.from), text.slice(edited.from, edited.to), text.slice(edited.to)]
      .join('^')
      .slice(Math.max(0, from - 150), end + 150);
  return `${around(before, to)}\n--- became\n${around(after, from + insert.length)}`;
}

/** Edits a text with some random steps, and says what went wrong first. */
export async function editAtRandom(page: Page, doc: string, seed: number): Promise<Fault | null> {
  const random = randomFrom(seed);
  await page.evaluate((text) => {
    window.editor.setMode('source');
    window.editor.setValue('');
    window.editor.setValue(text);
    window.editor.setMode('live');
    window.view.scrollDOM.scrollTop = 0;
    window.editor.focus();
  }, doc);
  // What is pasted later is of this text.
  await page.keyboard.press('Control+c');

  const start = await placeOfEditing(page);
  const steps: string[] = [];
  let before = start;
  for (let count = 0; count < STEPS; count += 1) {
    const step = randomStep(random);
    steps.push(step.name);
    await step.run(page);
    const after = await placeOfEditing(page);
    const isLost = step.isTyped && after.text !== before.text && !(await comesIntoSight(page));
    const what = isLost ? 'edit not in sight' : faultOf(step, before, after);
    if (what) return { what, steps, before, after };
    before = after;
  }

  const [first = '', last, redone = ''] = await undoneAndRedone(page);
  const asPlace = (text: string): Edited => ({ text, from: 0, to: 0 });
  if (first !== start.text) return { what: 'undo', steps, before: start, after: asPlace(first) };
  return redone === last ? null : { what: 'redo', steps, before, after: asPlace(redone) };
}
