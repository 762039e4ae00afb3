// Pictures, diagrams and datasets are drawn later than the text around them, and move it then. What
// the page has drawn before in a document is taken over as it stands: nothing blinks, nothing jumps.
import type { MarkdownDocumentPayload } from '../../../src/types/documents.js';
import { state } from '../core/state.js';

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

export function isWaiting(element: HTMLElement): boolean {
  if (element instanceof HTMLImageElement) return !element.complete;
  return element.dataset['mermaidState'] === 'loading' || element.ariaBusy === 'true';
}

/** Failed ones are tried again. */
function isDrawn(element: HTMLElement): boolean {
  if (isWaiting(element)) return false;
  if (element instanceof HTMLImageElement) return element.naturalWidth > 0;
  return element.querySelector('.mdx-component, [data-mermaid-canvas] svg') !== null;
}

/**
 * The browser would show a picture as it was when it first loaded it; so its address gets a key that
 * is new with every opening of the document.
 */
function stampPicture(element: HTMLElement): void {
  const source = element.getAttribute('src') ?? '';
  const stamp = Math.round(performance.timeOrigin) + state.documentNavigationRequestId;
  if (!source.startsWith('/raw?')) return;
  element.setAttribute('src', source.replace(/\?(?:v=\d+&)?/, `?v=${stamp}&`));
}

/** Shows pictures as they are on disk now, where the document around them has not changed. */
export function refreshPictures(root: ParentNode): void {
  for (const picture of root.querySelectorAll('img')) stampPicture(picture);
}

export function latePartsIn(root: ParentNode): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(LATE_PARTS)];
}

/** The document's elements, with the parts in them that are drawn already. */
export function documentElements({
  path,
  html,
  dependencyHash,
}: MarkdownDocumentPayload): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  // In the template nothing loads yet.
  const newParts = latePartsIn(template.content).map((element): LatePart => {
    const written = element.outerHTML;
    stampPicture(element);
    return { element, written };
  });
  const fragment = document.adoptNode(template.content);

  const before = drawnDocuments.get(path);
  const drawn = (before?.parts ?? []).filter(({ element }) => isDrawn(element));
  const parts = newParts.map((newPart) => {
    const { element, written } = newPart;
    const position = drawn.findIndex((part) => part.written === written);
    const [part] = position < 0 ? [] : drawn.splice(position, 1);
    if (!part) return newPart;
    const source = element.getAttribute('src');
    if (source && source !== part.element.getAttribute('src'))
      part.element.setAttribute('src', source);
    if (before?.dependencyHash !== dependencyHash) delete part.element.dataset['datasetHydrated'];
    element.replaceWith(part.element);
    return part;
  });
  drawnDocuments.delete(path);
  drawnDocuments.set(path, { parts, dependencyHash });
  for (const oldest of [...drawnDocuments.keys()].slice(0, -REMEMBERED_DOCUMENTS)) {
    drawnDocuments.delete(oldest);
  }
  return fragment;
}

/** For other colours, which diagrams have in them. */
export function forgetLateParts(): void {
  drawnDocuments.clear();
}
