// Draws only what an edit has changed: the rest of the document stays as it is, with everything that
// the reader opened or selected in it.
import { elements } from '../core/elements.js';
import { changedBlocks, LINE_ATTRIBUTES, movedLines } from './changed-blocks.js';
import { isWholeDocumentRead } from './gradual-layout.js';
import { makeLineGutters, sourceBlocks } from './gutter.js';
import { type DocumentMarkup, readDocument, retryFailedPictures } from './late-parts.js';

/** Characters of markup. More than this is better drawn from frame to frame. */
const LONGEST_CHANGE = 50_000;

const { documentContent } = elements;

const SELECTOR_OF_LINES = LINE_ATTRIBUTES.map((name) => `[${name}]`).join();

/** Parts the changes while they are read together. */
const NEXT_CHANGE = '<!-- -->';

/** Gives blocks and what stands in them the numbers of other lines. */
function moveLines(placed: readonly HTMLElement[], movedBy: number): void {
  if (movedBy === 0) return;
  for (const element of placed) {
    for (const name of LINE_ATTRIBUTES) {
      const lines = element.getAttribute(name);
      if (lines !== null) element.setAttribute(name, movedLines(lines, movedBy));
    }
  }
  const numbered = placed.filter(({ firstElementChild: gutter }) =>
    gutter?.classList.contains('source-line-gutter'),
  );
  for (const { firstElementChild: gutter } of numbered) gutter?.remove();
  makeLineGutters(numbered);
}

/** From one block up to another; without them, at the end of the document. */
function rangeBetween(first: HTMLElement | undefined, next: HTMLElement | undefined): Range {
  const range = document.createRange();
  range.selectNodeContents(documentContent);
  if (next) range.setEndBefore(next);
  if (first) range.setStartBefore(first);
  else range.collapse(false);
  return range;
}

/** The new blocks of each change. */
function readChanges(after: DocumentMarkup, markups: readonly string[]): DocumentFragment[] {
  const markup = markups.join(NEXT_CHANGE);
  const newBlocks = readDocument(after, markup).read(markup.length);
  makeLineGutters(sourceBlocks(newBlocks));
  const nodes = [...newBlocks.childNodes];
  const fragments = markups.map(() => document.createDocumentFragment());
  let index = 0;
  for (const node of nodes) {
    if (node instanceof Comment) index += 1;
    else fragments[index]?.append(node);
  }
  return fragments;
}

function isOutermost({ parentElement }: HTMLElement): boolean {
  return (
    parentElement === documentContent || parentElement?.classList.contains('document-part') === true
  );
}

/** Answers false when the document has to be drawn as a whole. */
export function redrawChanges(
  before: DocumentMarkup,
  after: DocumentMarkup,
  enhance: (root: HTMLElement) => void,
): boolean {
  if (before.path !== after.path || !isWholeDocumentRead()) return false;
  const blocks = [...documentContent.querySelectorAll<HTMLElement>('[data-source-start]')];
  const changes = changedBlocks(before.html, after.html, blocks.map(isOutermost));
  const markups = changes?.map(({ markup }) => markup) ?? [];
  if (!changes || markups.join('').length > LONGEST_CHANGE) return false;

  const placed = [...documentContent.querySelectorAll<HTMLElement>(SELECTOR_OF_LINES)];
  const placeOf = (index = blocks.length) => {
    const block = blocks[index];
    return block ? placed.indexOf(block) : placed.length;
  };
  for (const [index, { end, movedBy }] of changes.entries()) {
    moveLines(placed.slice(placeOf(end), placeOf(changes[index + 1]?.first)), movedBy);
  }
  const ranges = changes.map(({ first, end }) => rangeBetween(blocks[first], blocks[end]));
  for (const range of ranges) range.deleteContents();
  retryFailedPictures(documentContent);
  for (const [index, newBlocks] of readChanges(after, markups).entries()) {
    const newElements = [...newBlocks.children].filter((element) => element instanceof HTMLElement);
    ranges[index]?.insertNode(newBlocks);
    for (const element of newElements) enhance(element);
  }
  return true;
}
