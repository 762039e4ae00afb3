// One toolbar at a time stands above what was clicked in the document: an image, a link or a field of
// the frontmatter.
import type { DocumentPayload } from '../../../src/types/documents.js';
import { linesInNewerText } from '../core/current-document.js';
import { elements, previewPane } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import type { LiveEditTarget } from '../core/state/editing.js';
import { showCopyToast } from '../core/toast.js';

const EDGE_DISTANCE = 12;
const ANCHOR_DISTANCE = 8;
/** The editor draws itself a moment after it gets another size or the focus. */
const EDITOR_DELAY_MS = 100;

const { documentContent, sourceEditor: editorSurface } = elements;

const TOOLBARS = {
  image: elements.imagePopover,
  link: elements.linkPopover,
  field: elements.frontmatterFieldPopover,
} as const;

/** What carries the mark of an open toolbar. */
const MARKED = ['.tessen-image-frame', '.cm-live-link-text', '.cm-live-frontmatter-token'];

/** The text of a line in the editor; null when there is no such line. */
export function sourceLineText(line: number): string | null {
  return state.sourceEditor?.getValue().split('\n')[line - 1] ?? null;
}

function findElement(target: LiveEditTarget): HTMLElement | null {
  const { sourceEditor } = state;
  const { line } = target;
  switch (target.kind) {
    case 'image':
      return (
        sourceEditor?.imageElement(line) ??
        documentContent.querySelector(`[data-source-start="${line}"] [data-tessen-image]`)
      );
    case 'link':
      return sourceEditor?.linkElement(line, target.link.from, target.link.to) ?? null;
    case 'field':
      return sourceEditor?.frontmatterFieldElement(line, target.key) ?? null;
  }
}

/** The clicked element, or the one that has taken its place. */
export function targetElement(target: LiveEditTarget): HTMLElement | null {
  return target.element?.isConnected ? target.element : findElement(target);
}

function isInSight(element: HTMLElement): boolean {
  const surface = editorSurface.contains(element) ? editorSurface : documentContent;
  const [place, view] = [element, surface].map((each) => each.getBoundingClientRect());
  return !!place && !!view && place.bottom > view.top && place.top < view.bottom;
}

function placeAbove(toolbar: HTMLElement, element: HTMLElement): void {
  const anchor = element.getBoundingClientRect();
  const pane = previewPane.getBoundingClientRect();
  const furthest = Math.max(EDGE_DISTANCE, pane.width - toolbar.offsetWidth - EDGE_DISTANCE);
  const left = Math.min(Math.max(anchor.left - pane.left, EDGE_DISTANCE), furthest);
  const top = anchor.top - pane.top - toolbar.offsetHeight - ANCHOR_DISTANCE;
  toolbar.style.left = `${Math.round(left)}px`;
  toolbar.style.top = `${Math.round(Math.max(top, EDGE_DISTANCE))}px`;
}

/** Marks what the toolbar belongs to, and stands above it while that is in sight. */
export function positionLiveToolbar(): void {
  const { liveEditTarget: target } = state;
  const element = target && targetElement(target);
  const marked = element?.closest(MARKED.join()) ?? null;
  const isMarked = MARKED.map((selector) => `${selector}.is-selected`).join();
  for (const other of previewPane.querySelectorAll(isMarked)) {
    if (other !== marked) other.classList.remove('is-selected');
  }
  marked?.classList.add('is-selected');
  const shown = element && isInSight(element) ? TOOLBARS[target.kind] : null;
  for (const toolbar of Object.values(TOOLBARS)) toolbar.hidden = toolbar !== shown;
  if (shown && element) placeAbove(shown, element);
}

/** The editor draws anew in the frame after a change. */
function positionInNextFrame(): void {
  requestAnimationFrame(positionLiveToolbar);
}

function positionNowAndSoon(): void {
  positionLiveToolbar();
  setTimeout(positionLiveToolbar, EDITOR_DELAY_MS);
}

/**
 * The sidebar, the outline or the window may leave the text another width, and so other lines. With the
 * focus, the editor's line with the cursor shows its marks.
 */
export function followLinesWithLiveToolbar(): void {
  const observer = new ResizeObserver(positionNowAndSoon);
  observer.observe(documentContent);
  observer.observe(editorSurface);
  editorSurface.addEventListener('focusin', positionNowAndSoon);
}

export function openLiveToolbar(target: LiveEditTarget): void {
  state.liveEditTarget = target;
  positionNowAndSoon();
}

export function closeLiveToolbar(): void {
  if (!state.liveEditTarget) return;
  const toolbar = TOOLBARS[state.liveEditTarget.kind];
  // The focus would be lost with the button that has it.
  if (toolbar.contains(document.activeElement)) state.sourceEditor?.focus();
  state.liveEditTarget = null;
  state.sourceEditor?.returnKeys();
  positionLiveToolbar();
}

/**
 * Whether a toolbar is still open for a line that has the text it had. Whoever waited for a dialog or
 * an answer asks first, or would write an old line over a new one.
 */
export function isTargetThere(target: LiveEditTarget): boolean {
  return state.liveEditTarget === target && sourceLineText(target.line) === target.lineText;
}

/** After a change of the text: the toolbar goes with its line, until that has another text. */
export function followLiveToolbar(before: DocumentPayload, after: DocumentPayload): void {
  const { liveEditTarget: target } = state;
  if (!target) return;
  target.line = linesInNewerText([target.line], before, after)[0] ?? NaN;
  if (isTargetThere(target)) positionInNextFrame();
  else closeLiveToolbar();
}

/** The same for who asked the writer for words, who hears it when these have no place any more. */
export function isTargetStillThere(target: LiveEditTarget): boolean {
  const isThere = isTargetThere(target);
  if (!isThere) showCopyToast(t('toast.lineChanged'));
  return isThere;
}

/** Replaces the line of a target that is there; the toolbar goes on with the new one. */
export function rewriteTarget(target: LiveEditTarget, next: LiveEditTarget): boolean {
  if (!isTargetThere(target)) return false;
  state.liveEditTarget = { ...next, element: null };
  const { line, lineText } = next;
  const isWritten = state.sourceEditor?.replaceLine(line, lineText, { preserveSelection: true });
  positionInNextFrame();
  return isWritten === true;
}
