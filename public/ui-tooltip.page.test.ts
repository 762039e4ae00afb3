/*
 * Drives a real browser page with a pointer and keyboard against the tooltip controller, while the
 * clock and timers are replaced by `time` and `timers`. Each test starts from fresh markup with
 * two sources: buttons under the name 'action' and a small file tree. Hovering or focusing reaches
 * the controller through DOM events, `pass` then lets its delay run out, and `shown` reads the
 * result. Because the controller's timers are fake, a tooltip with a delay does not appear until
 * `pass` is called.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { element } from './testing/element.js';
import { createTreeItemTooltipSource } from './tree-item-tooltip.js';
import { createUiTooltip, type TooltipSource, type UiTooltip } from './ui-tooltip.js';

const LONG_NAME = 'a-file-name-that-is-much-longer-than-the-tree.md';

/** Time passes only when a test says so. */
let time = 0;
/**
 * Keyed by timer id, with `due` on the same scale as `time`.
 */
let timers = new Map<number, { readonly due: number; readonly callback: () => void }>();
/**
 * Moves the clock first and then runs what is due, so a callback sees the time at the end of the
 * step. A timer due at exactly the new time runs too. Each one is deleted before its callback, so
 * it fires once.
 */
function pass(duration: number): void {
  time += duration;
  for (const [id, { due, callback }] of timers) {
    if (due > time) continue;
    timers.delete(id);
    callback();
  }
}

let controller: UiTooltip;
let isDialogOpen = false;

/**
 * Gives null for a hidden tooltip, so that text left over from an earlier showing does not count
 * as shown.
 */
const shown = () => (element('#tooltip').hidden ? null : element('#tooltip').textContent);

beforeEach(async () => {
  await page.viewport(800, 600);
  time = 0;
  timers = new Map();
  isDialogOpen = false;
  document.body.innerHTML = `
    <style>
      body { margin: 0; font: 14px sans-serif }
      #shell { position: relative; height: 600px }
      #tooltip { position: absolute; width: max-content; padding: 4px 10px }
      #tree { width: 150px; height: 100px; overflow: auto; font: italic 600 15px/24px monospace }
      .tree-file { display: block; padding-left: 20px }
      .tree-file-label { display: block; overflow: hidden; white-space: nowrap }
      #rest { position: absolute; inset: 200px 0 0 0 }
    </style>
    <div id="shell">
      <button id="save" data-ui-tooltip="Save">S</button>
      <button id="open" data-ui-tooltip="Open" aria-describedby="help">O</button>
      <div id="tree">
        <a href="#long" class="tree-file" data-tree-item="file" data-tree-path="long" id="long"
          ><span class="tree-file-label">${LONG_NAME}</span></a>
        <a class="tree-file" data-tree-item="file" data-tree-path="b.md" id="short"
          ><span class="tree-file-label">b.md</span><i class="tree-file-document-title">b.md</i></a>
        <p style="height: 300px"></p>
      </div>
      <div id="rest"></div>
      <div id="tooltip" role="tooltip" hidden></div>
    </div>`;
  const actions: TooltipSource = {
    name: 'action',
    container: element('#shell'),
    delay: 450,
    // Hovering a child of a button counts as hovering the button.
    itemFromTarget: (target) => target.closest<HTMLElement>('[data-ui-tooltip]'),
    details: (item) => ({ name: item.dataset['uiTooltip'] ?? '', shortcut: 'Ctrl+S' }),
  };
  const tree = createTreeItemTooltipSource({
    container: element('#tree'),
    // Deliberately untidy: out of order, touching, reversed and past the end. In the 48 characters
    // of LONG_NAME, 2–4 and 4–6 should join to "file", 5–3 should vanish and 44–99 should be cut
    // to "e.md".
    nameRangesForItem: () => [
      { from: 4, to: 6 },
      { from: 2, to: 4 },
      { from: 5, to: 3 },
      { from: 44, to: 99 },
    ],
    searchDetailsForItem: (item) =>
      item.dataset['found'] ? { evidence: { label: 'AI', text: item.dataset['found'] } } : null,
  });
  controller = createUiTooltip({
    tooltip: element('#tooltip'),
    boundsElement: element('#shell'),
    sources: [actions, tree],
    // An open dialog blocks the tree's tooltips but leaves those of the buttons alone.
    isBlocked: ({ name }) => isDialogOpen && name !== 'action',
    now: () => time,
    setTimer(callback, delay) {
      // The size is enough for an id because the controller clears its pending timer before it
      // sets another, so no other timer is in the map at this point.
      const id = timers.size + 1;
      timers.set(id, { due: time + delay, callback });
      return id;
    },
    clearTimer: (id) => timers.delete(id),
  });
  // The real pointer stays where the previous test left it. Parking it over the empty area makes
  // the first hover of a test enter its item from outside.
  await userEvent.hover(element('#rest'));
});

afterEach(() => {
  controller.destroy();
  document.body.replaceChildren();
});

test('the first tooltip waits, the next one comes quickly', async () => {
  await userEvent.hover(element('#save'));
  // One millisecond short of the 450 that the button source asks for.
  pass(449);
  expect(shown()).toBe(null);
  pass(1);
  expect(shown()).toBe('SaveCtrl+S');
  expect(element('#tooltip').dataset['variant']).toBe('action');
  expect(element('#save').getAttribute('aria-describedby')).toBe('tooltip');

  await userEvent.hover(element('#open'));
  expect(shown()).toBe(null);
  expect(element('#save').hasAttribute('aria-describedby')).toBe(false);
  // The first tooltip appeared at 450, which keeps the controller warm until 1650. The pointer
  // reaches this button at 450, so the quick delay of 80 applies.
  pass(80);
  expect(shown()).toBe('OpenCtrl+S');
  // The button's own description has to survive beside the added id.
  expect(element('#open').getAttribute('aria-describedby')).toBe('help tooltip');

  // Shown at 530, the second tooltip keeps things warm until 1730. This step lands on exactly
  // 1730, which is no longer warm, so 80 more milliseconds are not enough.
  pass(1200);
  await userEvent.hover(element('#save'));
  pass(80);
  expect(shown()).toBe(null);
});

test('Escape keeps the tooltip of one item away until the pointer has left it', async () => {
  element('#save').focus();
  // No time has to pass, because the focus delay is 0 unless a source sets one.
  expect(shown()).toBe('SaveCtrl+S');
  await userEvent.keyboard('{Escape}');
  expect(shown()).toBe(null);
  await userEvent.hover(element('#save'));
  pass(500);
  expect(shown()).toBe(null);
  // An explicit request overrides the dismissal that has just held back the hover.
  controller.showFor('action', element('#save'));
  expect(shown()).toBe('SaveCtrl+S');
  await userEvent.keyboard('{Escape}');

  // Leaving the button is what forgets the second Escape.
  await userEvent.hover(element('#rest'));
  await userEvent.hover(element('#save'));
  pass(500);
  expect(shown()).toBe('SaveCtrl+S');
  // An unknown source name hides whatever is showing.
  controller.showFor('nobody', element('#save'));
  expect(shown()).toBe(null);
});

test('a label that is cut off grows in place and lets the pointer through', async () => {
  // This label fits its box, so there is nothing to expand.
  await userEvent.hover(element('#short'));
  pass(250);
  expect(shown()).toBe(null);

  const label = element('#long .tree-file-label');
  await userEvent.hover(label);
  pass(250);
  const title = element('.ui-tooltip-title');
  expect(shown()).toBe(LONG_NAME);
  // The text must lie exactly over the label, to the nearest pixel, and in the same font, or the
  // name would seem to jump as it grows.
  expect(title.getBoundingClientRect().left).toBeCloseTo(label.getBoundingClientRect().left, 0);
  expect(title.getBoundingClientRect().top).toBeCloseTo(label.getBoundingClientRect().top, 0);
  expect(getComputedStyle(title).font).toBe(getComputedStyle(label).font);
  expect(Array.from(title.querySelectorAll('mark'), (mark) => mark.textContent)).toEqual([
    LONG_NAME.slice(2, 6),
    LONG_NAME.slice(44),
  ]);

  // Beside the tree the pointer is still on the name, below it on nothing.
  const { right, top } = element('#tooltip').getBoundingClientRect();
  // The shell starts at the page's corner, so viewport coordinates serve as positions inside it.
  // The point lies outside the tree but inside the expansion, which lets the event fall through to
  // the shell.
  await userEvent.hover(element('#shell'), { position: { x: right - 5, y: top + 5 } });
  expect(shown()).toBe(LONG_NAME);
  await userEvent.hover(element('#rest'));
  expect(shown()).toBe(null);

  await userEvent.hover(label);
  pass(250);
  expect(shown()).toBe(LONG_NAME);
  // Pressing inside an expansion closes it, and the focus that the click moves must not bring it
  // back.
  await userEvent.click(label);
  expect(shown()).toBe(null);
});

test('search evidence is shown for a label that fits, but not behind a dialog', () => {
  // Markup in the evidence has to come out escaped, with its spaces kept. The weight of 600 in the
  // title is copied from the tree's font.
  element('#short').dataset['found'] = ' <b> found ';
  controller.showFor('file-tree', element('#short'));
  expect(element('#tooltip').innerHTML).toBe(
    '<div class="ui-tooltip-title" style="font-weight: 600;">b.<mark class="ui-tooltip-search-match">md</mark></div>' +
      '<div class="ui-tooltip-evidence"><span class="ui-tooltip-evidence-label">AI</span>' +
      '<span class="ui-tooltip-evidence-text"> &lt;b&gt; found </span></div>',
  );
  isDialogOpen = true;
  controller.showFor('file-tree', element('#short'));
  expect(shown()).toBe(null);
});

test('a scroll hides the tooltip until the pointer moves', async () => {
  element('#tree').style.height = '60px';
  await userEvent.hover(element('#long'));
  pass(250);
  expect(shown()).toBe(LONG_NAME);
  // Scroll events arrive later than the assignment that causes them. The controller listens on the
  // shell in the capture phase, so it has already run when this listener on the tree resolves the
  // promise.
  const scrolled = new Promise((resolve) => {
    element('#tree').addEventListener('scroll', resolve, { once: true });
  });
  element('#tree').scrollTop = 3;
  await scrolled;
  expect(shown()).toBe(null);

  // Sends a move with chosen coordinates and then waits long enough for the tree's delay.
  // `clientY` stays 0, so only `clientX` decides whether the pointer has moved.
  const move = (clientX: number) => {
    element('#long').dispatchEvent(new PointerEvent('pointermove', { bubbles: true, clientX }));
    pass(250);
  };
  move(30);
  expect(shown()).toBe(LONG_NAME);
  element('#tree').dispatchEvent(new Event('scroll'));
  // The same coordinates as before the scroll count as a resting pointer; 31 below is a real move.
  move(30);
  expect(shown()).toBe(null);
  move(31);
  expect(shown()).toBe(LONG_NAME);
});
