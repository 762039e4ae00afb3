import { beforeAll, expect, test } from 'vitest';
import { renderMarkdown } from '../../../src/content/markdown/renderer.js';
import { enhanceImageLoadStates } from '../../image-preview.js';
import { showWholePage } from '../../testing/whole-page.js';
import type * as GradualLayout from './gradual-layout.js';
import type * as LateParts from './late-parts.js';
import type * as RedrawChanges from './redraw-changes.js';

let layout: typeof GradualLayout;
let lateParts: typeof LateParts;
let changes: typeof RedrawChanges;
const pane = () => document.querySelector<HTMLElement>('#document-content') ?? document.body;

beforeAll(async () => {
  await showWholePage();
  layout = await import('./gradual-layout.js');
  lateParts = await import('./late-parts.js');
  changes = await import('./redraw-changes.js');
});

function documentWith(source: string): LateParts.DocumentMarkup {
  const html = renderMarkdown(source, { withoutLineButtons: true });
  return { path: 'a.md', html, dependencyHash: '' };
}

const ignore = () => undefined;

function draw(markup: LateParts.DocumentMarkup): void {
  layout.showGradually(lateParts.readDocument(markup), ignore);
}

test('blocks between changed ones stay, with other line numbers', () => {
  const before = documentWith('# One\n\n- item\n\nLast');
  const after = documentWith('# One\n\nNew\n\n- item\n\nOther');
  draw(before);
  const item = pane().querySelector('li');
  changes.redrawChanges(before, after, ignore);
  expect(pane().querySelector('li')).toBe(item);
  expect(item?.dataset['sourceListLine']).toBe('5');
});

test('a picture that fails is waited for until its note is there', async () => {
  const hold = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener('error', hold, { capture: true });
  const markup = { path: 'b.md', html: '<p><img src="data:,gone"></p>', dependencyHash: '' };
  layout.showGradually(lateParts.readDocument(markup), (root) => enhanceImageLoadStates(root));
  const picture = pane().querySelector('img');
  if (!picture) throw new Error('There is no picture.');
  await expect.poll(() => picture.complete).toBe(true);
  expect(lateParts.isWaiting(picture)).toBe(true);
  window.removeEventListener('error', hold, { capture: true });
  picture.dispatchEvent(new Event('error'));
  expect([lateParts.isWaiting(picture), picture.ariaInvalid]).toEqual([false, 'true']);
});

const PIECES = [
  '# One\n',
  'text\n',
  '> quote\n>\n> - item\n',
  '---\n',
  '- a\n\n- b\n',
  '```\ncode\n```\n',
];

/** Repeats its choices, so that a failure can be looked at. */
function createChoice(seed: number): (count: number) => number {
  let value = seed;
  return (count) => {
    value = (value * 48_271) % 2_147_483_647;
    return value % count;
  };
}

test('a document that changes in places looks as if it were drawn anew', () => {
  const choose = createChoice(7);
  let lines = ['text\n'];
  let shown = documentWith(lines.join('\n'));
  draw(shown);
  for (let round = 0; round < 100; round += 1) {
    for (let change = choose(3); change >= 0; change -= 1) {
      const added = Array.from({ length: choose(3) }, () => PIECES[choose(PIECES.length)] ?? '');
      lines = lines.toSpliced(choose(lines.length + 1), choose(3), ...added);
    }
    const next = documentWith(lines.join('\n'));
    if (!changes.redrawChanges(shown, next, ignore)) draw(next);
    const redrawn = pane().innerHTML;
    draw(next);
    expect(redrawn, lines.join('\n')).toBe(pane().innerHTML);
    shown = next;
  }
});
