import { createElement } from '../../create-element.js';
import { documentTabBehaviorFromModifiers } from '../../document-tabs.js';
import { readFileAddress } from '../../file-address.js';
import { shouldClearLineSelection } from '../../line-selection.js';
import {
  type DocumentTarget,
  jumpWithinDocument,
  navigateDocumentLocation,
} from '../actions/open-document.js';
import { openCurrentSource } from '../actions/open-source.js';
import { clearLineSelection, selectSourceRange } from '../actions/select-lines.js';
import { selectImageBlock } from '../actions/writing/edit-image.js';
import { goOnAtLine } from '../actions/writing/scroll-sync.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { elementOfFragment } from '../document/fragment.js';
import { finishDocument } from '../document/gradual-layout.js';
import { lineFromDocumentGutterPoint } from '../document/gutter.js';
import { positionSelectionPopover } from '../document/line-selection.js';
import { stopAtNumberBehind } from '../document/number-stop.js';
import { showOutlined } from '../document/outline.js';
import { isInSight, releasePlace } from '../document/place.js';
import { firstElementInSight } from '../document/source-places.js';

/** The repository's file that a click on a link names, or null when the browser shall follow it. */
function repositoryLinkFromClick(event: MouseEvent): DocumentTarget | null {
  const { target } = event;
  const link = target instanceof Element ? target.closest<HTMLAnchorElement>('a[href]') : null;
  if (!link || event.altKey || event.defaultPrevented) return null;
  if (link.target && link.target !== '_self') return null;
  const pageOrigin = window.location.origin;
  const address = readFileAddress(link.getAttribute('href') ?? '', pageOrigin);
  if (address?.origin !== pageOrigin || !['/', '/raw'].includes(address.pathname)) return null;
  const { repo, file, hash } = address;
  return file ? { path: file, repo: repo || state.currentRepo, hash } : null;
}

/** Opens the file that a link names in this page, also from a preview in the editor. */
export function followRepositoryLink(event: MouseEvent): boolean {
  const link = repositoryLinkFromClick(event);
  if (!link) return false;
  event.preventDefault();
  const behavior = documentTabBehaviorFromModifiers(event);
  void navigateDocumentLocation(link, { behavior });
  // The link goes with its document; the keys go on in the next one.
  if (behavior !== 'background') focusActiveDocumentSurface();
  return true;
}

function isWriting(target: EventTarget | null): boolean {
  return target instanceof Node && elements.sourceEditor.contains(target);
}

/** Whoever writes beside the rendered document stays at their place in it. */
export function letReaderMoveOn({ target }: Event): void {
  if (!isWriting(target)) releasePlace();
}

/** Lets Tab go on from a place: the browser remembers where the focus was, also when that is gone. */
function startTabAt(place: ChildNode): void {
  const mark = createElement('span', '', { tabindex: -1 });
  place.before(mark);
  mark.focus({ preventScroll: true });
  mark.remove();
}

/**
 * Tab goes on from where the reader is, and from one line number to the next, also to those further
 * down. What can be done with selected lines comes right after their number.
 */
export function handleTab(event: KeyboardEvent): void {
  const { key, shiftKey, target } = event;
  if (key !== 'Tab' || event.defaultPrevented || isWriting(target)) return;
  finishDocument();
  // Who is quick selects a line and goes on before the next frame.
  positionSelectionPopover();
  const { documentContent, selectionPopover } = elements;
  const { copySelectionPopover: firstAction, addSelectionAgentContext: lastAction } = elements;
  const { tabStart } = state;
  const number = state.selectedLineButtons.at(-1);
  const isAtNumber = !selectionPopover.hidden && (target === number || target === documentContent);
  if (number && target === (shiftKey ? firstAction : lastAction)) {
    number.focus({ preventScroll: true });
    if (shiftKey) event.preventDefault();
  } else if (isAtNumber && !shiftKey) {
    firstAction.focus();
    event.preventDefault();
  } else if (target === documentContent && !shiftKey) {
    const start = tabStart && isInSight(tabStart) ? tabStart : firstElementInSight();
    if (!start) return;
    stopAtNumberBehind(start);
    startTabAt(start);
  }
}

/** Only the text takes files. Dropped elsewhere, one would be opened in place of the page. */
export function refuseFile(event: DragEvent): void {
  const { dataTransfer, defaultPrevented } = event;
  if (defaultPrevented || !dataTransfer?.types.includes('Files')) return;
  event.preventDefault();
  dataTransfer.dropEffect = 'none';
}

function isInteractive(target: Element): boolean {
  return target.closest('a, button, input, textarea, select, label, summary') !== null;
}

export function handleOutlineClick({ target }: MouseEvent): void {
  const entry = target instanceof Element ? target.closest<HTMLElement>('.outline-link') : null;
  if (!entry) return;
  const { outlineTarget = '', sourceLine = '1' } = entry.dataset;
  showOutlined(outlineTarget);
  goOnAtLine(Number(sourceLine));
}

export function handleDocumentClick(event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  const button = target.closest<HTMLElement>('button[data-source-line]');
  if (button) {
    focusActiveDocumentSurface();
    const start = Number(button.dataset['sourceLine']);
    selectSourceRange(start, Number(button.dataset['sourceEnd'] ?? start), event);
    return;
  }
  const image = target.closest<HTMLElement>('[data-tessen-image]:not(a *)');
  const { sourceStart, sourceEnd } = image?.closest<HTMLElement>('.source-block')?.dataset ?? {};
  if (image && state.mode === 'source' && sourceStart === sourceEnd) {
    focusActiveDocumentSurface();
    void selectImageBlock(Number(sourceStart), image);
    return;
  }
  if (target.closest('[data-open-source]')) {
    void openCurrentSource();
    return;
  }
  const fragment = target.closest('a[href^="#"]')?.getAttribute('href') ?? '';
  const heading = elementOfFragment(fragment);
  if (heading) {
    event.preventDefault();
    jumpWithinDocument(heading, fragment);
  }
  if (followRepositoryLink(event) || isInteractive(target)) return;
  // Who marks text begins or ends near the numbers, too, and loses it when the editor gets the focus.
  const marksText = event.detail > 1 || document.getSelection()?.isCollapsed === false;
  if (!marksText) focusActiveDocumentSurface();
  const gutterLine = marksText ? null : lineFromDocumentGutterPoint(event);
  const selectedCount = state.selectedLines.size;
  if (gutterLine !== null) {
    selectSourceRange(gutterLine, gutterLine, event);
  } else if (
    shouldClearLineSelection({
      selectedCount,
      isInteractive: false,
      hasLineTarget: false,
      gutterLine,
    })
  ) {
    clearLineSelection();
  }
}
