import { documentTabBehaviorFromModifiers } from '../../document-tabs.js';
import { shouldClearLineSelection } from '../../line-selection.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { isFragmentOfPage, showFragment } from '../document/fragment.js';
import { lineFromDocumentGutterPoint } from '../document/gutter.js';
import { clearLineSelection, selectSourceRange } from '../document/line-selection.js';
import { type DocumentTarget, navigateDocumentLocation } from '../actions/open-document.js';

const KEY_SCROLL_PX = 56;
const PAGE_SHARE = 0.86;
const LEAST_PAGE_PX = 120;

/** The repository's file that a click on a link names, or null when the browser shall follow it. */
function repositoryLinkFromClick(event: MouseEvent, target: Element): DocumentTarget | null {
  const link = target.closest<HTMLAnchorElement>('a[href]');
  if (!link || event.altKey || event.defaultPrevented) return null;
  if (link.target && link.target !== '_self') return null;
  const address = link.getAttribute('href') ?? '';
  if (!URL.canParse(address, window.location.origin)) return null;
  const url = new URL(address, window.location.origin);
  const file = url.searchParams.get('file');
  const isFile = url.pathname === '/' || url.pathname === '/raw';
  if (url.origin !== window.location.origin || !isFile || !file) return null;
  return { path: file, repo: url.searchParams.get('repo') || state.currentRepo, hash: url.hash };
}

function isInteractive(target: Element): boolean {
  return target.closest('a, button, input, textarea, select, label, summary') !== null;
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
  const fragment = target.closest('a[href^="#"]')?.getAttribute('href') ?? '';
  if (isFragmentOfPage(fragment) && showFragment(fragment)) event.preventDefault();
  const link = repositoryLinkFromClick(event, target);
  if (link) {
    event.preventDefault();
    const behavior = documentTabBehaviorFromModifiers(event);
    navigateDocumentLocation(link, { behavior }).catch(() => undefined);
    return;
  }
  if (isInteractive(target)) return;
  focusActiveDocumentSurface();
  const gutterLine = lineFromDocumentGutterPoint(event);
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

/** Scrolls the document while it has the focus itself. */
export function handlePreviewContentKeydown(event: KeyboardEvent): void {
  const { documentContent } = elements;
  const hasModifier = event.metaKey || event.ctrlKey || event.altKey;
  if (event.target !== documentContent || event.defaultPrevented) return;
  if (hasModifier || event.isComposing || state.mode !== 'preview') return;
  const page = Math.trunc(Math.max(LEAST_PAGE_PX, documentContent.clientHeight * PAGE_SHARE));
  const distances = new Map([
    ['ArrowDown', KEY_SCROLL_PX],
    ['ArrowUp', -KEY_SCROLL_PX],
    [' ', event.shiftKey ? -page : page],
  ]);
  const distance = distances.get(event.key);
  if (distance === undefined) return;
  event.preventDefault();
  documentContent.scrollBy({ top: distance, behavior: 'instant' });
}
