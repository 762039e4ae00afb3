// Pictures, diagrams and datasets are drawn later than the text around them, and move it then. What
// the page has drawn before in a document is taken over as it stands: nothing blinks, nothing jumps.
import type { MarkdownDocumentPayload } from '../../../src/types/documents.js';
import { freshPictureAddress } from '../core/picture-address.js';

const LATE_PARTS = 'img, [data-mermaid-diagram], [data-mdx-dataset-view]';
const REMEMBERED_DOCUMENTS = 10;

interface LatePart {
  readonly element: HTMLElement;
  /** As the server wrote it. */
  readonly written: string;
}

interface DrawnDocument {
  readonly parts: readonly LatePart[];
  readonly dependencyHash: string;
}

/** By path; the one that was shown last comes last. */
const drawnDocuments = new Map<string, DrawnDocument>();

/** Pictures that the browser has not told about yet: the note of one that failed takes room, too. */
const awaitedPictures = new WeakSet<EventTarget>();

/** When the page asked for each address: Live mode shows what the preview has loaded. */
const requestTimes = new Map<string, number>();

function hearOfPicture({ target }: Event): void {
  if (target) awaitedPictures.delete(target);
}

function loadPicture(picture: Element, address: string): void {
  requestTimes.delete(picture.getAttribute('src') ?? '');
  picture.setAttribute('src', address);
  if (!requestTimes.has(address)) requestTimes.set(address, Date.now());
  awaitedPictures.add(picture);
  picture.addEventListener('load', hearOfPicture);
  picture.addEventListener('error', hearOfPicture);
}

/** When the page took the file that a picture shows; 0 for one that could not be shown. */
export function takenAt(picture: HTMLImageElement): number {
  const isShown = !picture.complete || picture.naturalWidth > 0;
  return isShown ? (requestTimes.get(picture.getAttribute('src') ?? '') ?? Infinity) : 0;
}

export function isWaiting(element: HTMLElement): boolean {
  if (element instanceof HTMLImageElement) return !element.complete || awaitedPictures.has(element);
  return element.dataset['mermaidState'] === 'loading' || element.ariaBusy === 'true';
}

/** Failed ones are tried again. */
function isDrawn(element: HTMLElement): boolean {
  if (isWaiting(element)) return false;
  if (element instanceof HTMLImageElement) return element.naturalWidth > 0;
  return element.querySelector('.mdx-component, [data-mermaid-canvas] svg') !== null;
}

/** Shows pictures as they are on disk now, where the document around them has not changed. */
export function refreshPictures(root: ParentNode): void {
  for (const picture of root.querySelectorAll('img')) {
    const source = picture.getAttribute('src') ?? '';
    const address = freshPictureAddress(source);
    if (address !== source) loadPicture(picture, address);
  }
}

/** The files of pictures may have come since. Their notes stay until then. */
export function retryFailedPictures(root: ParentNode): void {
  for (const picture of root.querySelectorAll('img')) {
    const source = picture.getAttribute('src');
    if (source && !isWaiting(picture) && !isDrawn(picture)) loadPicture(picture, source);
  }
}

export function latePartsIn(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(LATE_PARTS)];
}

export type DocumentMarkup = Pick<MarkdownDocumentPayload, 'path' | 'html' | 'dependencyHash'>;

/** A document that becomes elements piece by piece. */
export interface DocumentReader {
  /** The next blocks, at least one, from about as many characters as asked for. */
  read(length: number): DocumentFragment;
  isFinished(): boolean;
}

/**
 * Reads a document's markup; what was drawn before stands in its elements already. Of a document that
 * is in the page, it can read blocks that take the place of others.
 */
export function readDocument(
  { path, html, dependencyHash }: DocumentMarkup,
  newBlocks?: string,
): DocumentReader {
  const markup = newBlocks ?? html;
  // In a document without a window nothing loads yet.
  const source = document.implementation.createHTMLDocument('');
  source.open();
  source.write('<!doctype html><body><div>');
  const root = source.querySelector('div');
  let position = 0;
  const isFinished = () => position >= markup.length;

  const before = drawnDocuments.get(path);
  const stays = ({ element }: LatePart) => newBlocks !== undefined && element.isConnected;
  const parts = (before?.parts ?? []).filter(stays);
  const drawn = (before?.parts ?? []).filter((part) => !stays(part) && isDrawn(part.element));

  function takeOver(newPart: LatePart): LatePart {
    const { element, written } = newPart;
    const index = drawn.findIndex((part) => part.written === written);
    const [part] = index < 0 ? [] : drawn.splice(index, 1);
    if (!part) return newPart;
    const picture = element.getAttribute('src');
    if (picture && picture !== part.element.getAttribute('src')) {
      loadPicture(part.element, picture);
    }
    if (before?.dependencyHash !== dependencyHash) delete part.element.dataset['datasetHydrated'];
    element.replaceWith(part.element);
    return part;
  }

  function remember(): void {
    drawnDocuments.delete(path);
    drawnDocuments.set(path, { parts, dependencyHash });
    for (const oldest of [...drawnDocuments.keys()].slice(0, -REMEMBERED_DOCUMENTS)) {
      drawnDocuments.delete(oldest);
    }
  }

  /** The blocks that are read to their end. */
  function wholeBlocks(): ChildNode[] {
    const nodes = [...(root?.childNodes ?? [])];
    return isFinished() ? nodes : nodes.slice(0, -1);
  }

  return {
    isFinished,
    read(length) {
      do {
        source.write(markup.slice(position, position + length));
        position += length;
      } while (!isFinished() && wholeBlocks().length === 0);
      const blocks = source.createDocumentFragment();
      blocks.append(...wholeBlocks());
      const newParts = latePartsIn(blocks).map((element): LatePart => {
        const written = element.outerHTML;
        const picture = element.getAttribute('src');
        if (picture) loadPicture(element, freshPictureAddress(picture));
        return { element, written };
      });
      const fragment = document.adoptNode(blocks);
      parts.push(...newParts.map(takeOver));
      if (isFinished()) {
        source.close();
        remember();
      }
      return fragment;
    },
  };
}

/** For other colours, which diagrams have in them. */
export function forgetLateParts(): void {
  drawnDocuments.clear();
}
