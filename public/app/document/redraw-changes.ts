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

/** Gives blocks and what stands in them the numbers of other lines. */
function moveLines(blocks: readonly HTMLElement[], movedBy: number): void {
  const [first] = blocks;
  if (!first || movedBy === 0) return;
  const placed: Element[] = [...documentContent.querySelectorAll(SELECTOR_OF_LINES)];
  for (const element of placed.slice(placed.indexOf(first))) {
    for (const name of LINE_ATTRIBUTES) {
      const lines = element.getAttribute(name);
      if (lines !== null) element.setAttribute(name, movedLines(lines, movedBy));
    }
  }
  const numbered = blocks.filter(({ firstElementChild: gutter }) =>
    gutter?.classList.contains('source-line-gutter'),
  );
  for (const { firstElementChild: gutter } of numbered) gutter?.remove();
  makeLineGutters(numbered);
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
  const isSameDocument =
    before.path === after.path && before.dependencyHash === after.dependencyHash;
  if (!isSameDocument || !isWholeDocumentRead()) return false;
  const blocks = [...documentContent.querySelectorAll<HTMLElement>('[data-source-start]')];
  const change = changedBlocks(before.html, after.html, blocks.map(isOutermost));
  if (!change || change.markup.length > LONGEST_CHANGE) return false;
  const { first, end, movedBy } = change;

  const range = document.createRange();
  range.selectNodeContents(documentContent);
  const [firstBlock, nextBlock] = [blocks[first], blocks[end]];
  if (nextBlock) range.setEndBefore(nextBlock);
  if (firstBlock) range.setStartBefore(firstBlock);
  else range.collapse(false);
  range.deleteContents();
  retryFailedPictures(documentContent);
  const newBlocks = readDocument(after, change.markup).read(change.markup.length);
  const newElements = [...newBlocks.children].filter((element) => element instanceof HTMLElement);
  makeLineGutters(sourceBlocks(newBlocks));
  range.insertNode(newBlocks);
  for (const element of newElements) enhance(element);
  moveLines(blocks.slice(end), movedBy);
  return true;
}
