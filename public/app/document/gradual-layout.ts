// To read and lay out a long document takes longer than a reader wants to wait. So only its beginning
// comes into the page at once; the rest follows from frame to frame, and what needs a place further
// down asks for it here first.
import { createElement } from '../../create-element.js';
import { elements } from '../core/elements.js';
import type { Place } from '../core/state/document.js';
import { distanceFromTop } from './distance.js';
import { makeLineGutters, sourceBlocks } from './gutter.js';
import type { DocumentReader } from './late-parts.js';

let layoutFrame: number | null = null;

/** The parts of a long document that are still to be laid out. */
let postponedParts: readonly HTMLElement[] = [];

/** Characters of markup: more than a screen of text or code. */
const FIRST_LENGTH = 16_000;
const NEXT_LENGTH = 50_000;
const BLOCKS_PER_PART = 40;

const { documentContent } = elements;

interface UnreadDocument {
  readonly reader: DocumentReader;
  /** Brings pictures, tables and diagrams in new elements to life. */
  readonly enhance: (root: HTMLElement) => void;
  /** Leaves the page when another document takes its place. */
  readonly firstBlock: Element | null;
}

/** The shown document while its end is not in the page. */
let unread: UnreadDocument | null = null;

function hasUnreadBlocks(): boolean {
  if (unread?.firstBlock?.isConnected !== true) unread = null;
  return unread !== null;
}

export function isWholeDocumentRead(): boolean {
  return !hasUnreadBlocks();
}

/** The parts of the shown document whose blocks have no line numbers yet. */
const unnumbered = new Set<Element>();

/** They get them when they come within a screen of what the reader sees. */
const approach = new IntersectionObserver(
  (entries) => {
    for (const { target, isIntersecting } of entries) {
      if (!isIntersecting || !(target instanceof HTMLElement)) continue;
      approach.unobserve(target);
      unnumbered.delete(target);
      layOut(target);
      makeLineGutters(sourceBlocks(target));
    }
  },
  { root: documentContent, rootMargin: '100%' },
);

/** Puts the beginning of a document into the page, in place of the one before. */
export function showGradually(reader: DocumentReader, enhance: (root: HTMLElement) => void): void {
  approach.disconnect();
  unnumbered.clear();
  postponedParts = [];
  const beginning = reader.read(FIRST_LENGTH);
  makeLineGutters(sourceBlocks(beginning));
  documentContent.replaceChildren(beginning);
  enhance(documentContent);
  const firstBlock = documentContent.firstElementChild;
  unread = reader.isFinished() ? null : { reader, enhance, firstBlock };
  awaited = null;
  continueInNextFrame();
}

/** Later blocks are about as high as the first ones, so the scroll bar hardly changes. */
function estimatedPartHeight(): number {
  const first = documentContent.firstElementChild?.getBoundingClientRect();
  const last = documentContent.lastElementChild?.getBoundingClientRect();
  const height = (last?.bottom ?? 0) - (first?.top ?? 0);
  return Math.round((height / documentContent.childElementCount) * BLOCKS_PER_PART);
}

function addNextBlocks(): void {
  if (!unread) return;
  const { reader, enhance } = unread;
  const last = documentContent.lastElementChild;
  const height = last?.classList.contains('document-part')
    ? getComputedStyle(last).containIntrinsicBlockSize
    : `auto ${estimatedPartHeight()}px`;
  const blocks = [...reader.read(NEXT_LENGTH).children];
  const parts: HTMLElement[] = [];
  for (let start = 0; start < blocks.length; start += BLOCKS_PER_PART) {
    const part = createElement('div', 'document-part is-postponed');
    part.style.containIntrinsicBlockSize = height;
    part.append(...blocks.slice(start, start + BLOCKS_PER_PART));
    parts.push(part);
  }
  documentContent.append(...parts);
  for (const part of parts) {
    enhance(part);
    approach.observe(part);
    unnumbered.add(part);
  }
  postponedParts = [...postponedParts, ...parts];
  if (reader.isFinished()) unread = null;
}

function layOut(part: HTMLElement): void {
  part.classList.remove('is-postponed');
  postponedParts = postponedParts.filter((other) => other !== part);
}

function layOutNextPart(): void {
  if (postponedParts.length === 0 && hasUnreadBlocks()) addNextBlocks();
  const [part] = postponedParts;
  if (part) layOut(part);
}

/** What the page waits for, when nobody needs the rest of the document any more. */
let awaited: Promise<unknown> | null = null;

/** An answer would have to wait for the frame that is being laid out; so none is meanwhile. */
export async function restUntil<Answer>(answer: Promise<Answer>): Promise<Answer> {
  awaited = answer;
  try {
    return await answer;
  } finally {
    if (awaited === answer) {
      awaited = null;
      continueInNextFrame();
    }
  }
}

/** Who writes would feel each part that is laid out: the next one waits until they pause. */
const WRITING_PAUSE_MS = 2000;
let writingEndsAt = 0;

export function restWhileWriting(): void {
  writingEndsAt = performance.now() + WRITING_PAUSE_MS;
}

function continueInNextFrame(): void {
  if (awaited || !(unread || postponedParts.length > 0)) return;
  // Behind the frame's painting, which would wait for it.
  layoutFrame ??= requestAnimationFrame(() => {
    setTimeout(() => {
      layoutFrame = null;
      if (awaited) return;
      const rest = hasUnreadBlocks() ? 0 : writingEndsAt - performance.now();
      if (rest > 0) {
        setTimeout(continueInNextFrame, rest);
        return;
      }
      if (hasUnreadBlocks()) addNextBlocks();
      else layOutNextPart();
      continueInNextFrame();
    });
  });
}

/** Brings the whole document into the page; most of it is laid out later. */
export function readWholeDocument(): void {
  while (hasUnreadBlocks()) addNextBlocks();
}

/** For what goes through the whole document: all of it is there then, with its line numbers. */
export function finishDocument(): void {
  readWholeDocument();
  if (unnumbered.size === 0) return;
  for (const part of postponedParts) part.classList.remove('is-postponed');
  postponedParts = [];
  approach.disconnect();
  unnumbered.clear();
  makeLineGutters(sourceBlocks(documentContent));
}

/** Makes the line numbers of some lines, wherever they are. */
export function showLineNumbers(first: number, last: number): void {
  const lastLine = () => Number(sourceBlocks(documentContent).at(-1)?.dataset['sourceEnd']);
  while (hasUnreadBlocks() && lastLine() < last) addNextBlocks();
  makeLineGutters(
    sourceBlocks(documentContent).filter(
      ({ dataset }) =>
        Number(dataset['sourceStart']) <= last && Number(dataset['sourceEnd']) >= first,
    ),
  );
}

/** Lays the document out as far as the reader sees from a place. */
export function layOutFor({ element, distance }: Place): void {
  const end = () => {
    const [next] = postponedParts;
    if (next) return distanceFromTop(next);
    const last = hasUnreadBlocks() && documentContent.lastElementChild;
    return last ? distanceFromTop(last) + last.clientHeight : Infinity;
  };
  const isBelow = () =>
    postponedParts.some((part) => element instanceof Element && part.contains(element));
  const isShort = () => end() - distanceFromTop(element) + distance < documentContent.clientHeight;
  while (isBelow() || isShort()) layOutNextPart();
}
