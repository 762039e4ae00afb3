import { MARKDOWN_MESSAGES } from '../../../src/content/markdown/messages.js';
import { gutterMarkup, lineGutter } from '../../../src/content/markdown/source-block.js';
import type { SourceLine, SourceLineRange } from '../../../src/types/source-lines.js';
import { createTranslator } from '../../i18n.js';
import { type GutterButtonRect, lineFromGutterPoint } from '../../line-selection.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { lineChanges, markChangedButtons } from './changed-lines.js';

const { documentContent } = elements;

/** What a line's button stands beside, by the layout of its gutter. */
const ANCHOR_ATTRIBUTES = new Map([
  ['list', 'data-source-list-line'],
  ['table', 'data-source-table-line'],
  ['code', 'data-source-code-line'],
]);

/**
 * The number of a table's row that is filtered out, or that its table has scrolled out of sight; or of a
 * line that has no room beside a lower component.
 */
const OUT_OF_SIGHT = 'is-out-of-sight';
const MARKED_NUMBER = '.is-selected, .is-document-change';

/** The lines that a block numbers, one button for each of them or for several. */
export function lineRanges({
  sourceStart,
  sourceEnd,
  sourceLines,
}: DOMStringMap): SourceLineRange[] {
  const ranges = (sourceLines ?? `${sourceStart}-${sourceEnd}`).split(' ').filter(Boolean);
  return ranges.map((range) => {
    const [start = 0, end = start] = range.split('-').map(Number);
    return { start, end };
  });
}

/** Makes the column of the numbers as wide as a document needs it. */
export function fitGutterTo({ length }: readonly SourceLine[]): void {
  const { style } = document.documentElement;
  style.setProperty('--source-line-digits', String(String(length).length));
}

/** Gives blocks the line numbers that the server leaves out, a third of a document's markup. */
export function makeLineGutters(blocks: Iterable<HTMLElement>): void {
  const markup = gutterMarkup(createTranslator(MARKDOWN_MESSAGES, state.locale));
  const unnumbered = [...blocks].filter(
    ({ firstElementChild }) => !firstElementChild?.classList.contains('source-line-gutter'),
  );
  // The browser reads them in a fraction of the time that it takes for one after the other.
  const template = document.createElement('template');
  template.innerHTML = unnumbered
    .map((block) =>
      lineGutter(lineRanges(block.dataset), block.dataset['sourceLineLayout'] ?? '', markup),
    )
    .join('');
  const buttons = gutterButtons(template.content);
  for (const { element } of buttons) element.tabIndex = -1;
  markChangedButtons(lineChanges(state.documentChangeModel), buttons);
  for (const [index, gutter] of [...template.content.children].entries()) {
    gutter.setAttribute('aria-hidden', 'true');
    const block = unnumbered[index];
    block?.prepend(gutter);
    const isAnchored = ANCHOR_ATTRIBUTES.has(block?.dataset['sourceLineLayout'] ?? '');
    if (block && (isAnchored || gutter.childElementCount > 1)) follow(block);
  }
}

/** Also when a block comes into sight: what is hidden has no places. */
const heights = new ResizeObserver((entries) => {
  const blocks = entries.flatMap(
    ({ target }) => target.closest<HTMLElement>('.source-block') ?? [],
  );
  placeLineNumbers([...new Set(blocks)]);
});

/** A table that scrolls by itself may stay as high as it is when its rows change. */
function follow(block: HTMLElement): void {
  for (const element of [block, ...block.querySelectorAll('table')]) {
    // Numbers that are made anew have no place yet, also where the heights are the same.
    heights.unobserve(element);
    heights.observe(element);
  }
}

export function sourceBlocks(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>('[data-source-start]')];
}

export interface GutterButton {
  readonly element: HTMLElement;
  readonly start: number;
  readonly end: number;
}

export function gutterButtons(root: ParentNode): GutterButton[] {
  return [...root.querySelectorAll<HTMLElement>('button[data-source-line]')].map((element) => {
    const start = Number(element.dataset['sourceLine']);
    return { element, start, end: Number(element.dataset['sourceEnd'] ?? start) };
  });
}

/** The line that a click in the gutter's column means, also beside the buttons. */
export function lineFromDocumentGutterPoint({ clientX, clientY }: MouseEvent): number | null {
  const buttonRects = gutterButtons(documentContent)
    .filter(({ element }) => !element.classList.contains(OUT_OF_SIGHT))
    .map(({ element, start: line }): GutterButtonRect => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return { line, left, right, top, bottom };
    });
  return lineFromGutterPoint({ x: clientX, y: clientY, buttonRects });
}

interface AnchoredButton {
  readonly element: HTMLElement;
  readonly top: number;
  readonly isOutOfSight: boolean;
}

/** A table that is wide and long scrolls by itself, below its header. */
function scrollingRows(block: Element) {
  const area = block.querySelector('.table-scroll');
  const header = area?.querySelector('thead');
  if (!area || !header || area.scrollHeight <= area.clientHeight) return null;
  const { top, bottom } = area.getBoundingClientRect();
  return { header, top, firstRow: top + header.offsetHeight, bottom };
}

export function scrollsByItself(block: Element): boolean {
  return scrollingRows(block) !== null;
}

/** Numbers below each other; where the block is too low for all, each stands for some lines. */
function stackedButtons(block: HTMLElement): AnchoredButton[] {
  const buttons = gutterButtons(block).map(({ element }) => element);
  const room = buttons[0]?.parentElement?.clientHeight ?? 0;
  const fitting = Math.max(1, Math.floor(room / (buttons[0]?.offsetHeight || 1)));
  const step = Math.ceil(buttons.length / fitting);
  return buttons.map((element, index) => {
    const first = index - (index % step);
    const together = buttons.slice(first, first + step);
    const shown = together.find((button) => button.matches(MARKED_NUMBER)) ?? together[0];
    return { element, top: 0, isOutOfSight: element !== shown };
  });
}

function anchoredButtons(block: HTMLElement): AnchoredButton[] {
  const layout = block.dataset['sourceLineLayout'] ?? '';
  const attribute = ANCHOR_ATTRIBUTES.get(layout);
  if (!attribute) return stackedButtons(block);
  const anchors = new Map<number, HTMLElement>();
  for (const anchor of block.querySelectorAll<HTMLElement>(`[${attribute}]`)) {
    const line = Number(anchor.getAttribute(attribute));
    if (!anchors.has(line)) anchors.set(line, anchor);
  }
  const blockTop = block.getBoundingClientRect().top;
  const rows = layout === 'table' ? scrollingRows(block) : null;
  return gutterButtons(block).flatMap(({ element, start }) => {
    const line = anchors.get(start);
    if (!line) return [];
    if (line.hidden) return [{ element, top: 0, isOutOfSight: true }];
    const anchor = line.getBoundingClientRect();
    if (rows) {
      const middle = anchor.top + anchor.height / 2;
      const isInSight = rows.firstRow <= middle && middle <= rows.bottom;
      // Also what is out of sight stays beside the table, or the document would grow by it.
      const top = isInSight ? anchor.top : rows.top;
      const isOutOfSight = !isInSight && !rows.header.contains(line);
      return [{ element, top: top - blockTop, isOutOfSight }];
    }
    // A line of code is higher than its number.
    const centring = layout === 'code' ? (anchor.height - element.offsetHeight) / 2 : 0;
    const top = Math.max(0, anchor.top - blockTop + centring);
    return [{ element, top, isOutOfSight: false }];
  });
}

/** Puts the numbers of list items, table rows and lines of code beside them. */
function placeLineNumbers(blocks: readonly HTMLElement[]): void {
  // All measures come before the first change, or each button would cost a layout of the page.
  const buttons = blocks.flatMap(anchoredButtons);
  for (const { element, top, isOutOfSight } of buttons) {
    element.style.setProperty('--source-line-top', `${top}px`);
    element.classList.toggle(OUT_OF_SIGHT, isOutOfSight);
  }
}

/** The document hears of it while it passes down: what scrolls in it tells nobody else. */
export function moveLineNumbersWithTable({ target }: Event): void {
  const table = target instanceof Element && target.closest('.table-scroll');
  const block = table && table.closest<HTMLElement>('.source-block');
  if (block) placeLineNumbers([block]);
}
