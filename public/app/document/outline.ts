import { createElement } from '../../create-element.js';
import { changedOutlineTargets } from '../../document-changes.js';
import {
  activeOutlineIdForSourceLine,
  createOutlineActiveViewportState,
  createOutlineClickViewportGuard,
  type OutlineItem,
  outlineItemsFromHeadings,
} from '../../outline.js';
import { delay } from '../core/delay.js';
import { elements } from '../core/elements.js';
import { untilNothingIsPressed } from '../core/pressed.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { readWholeDocument } from './gradual-layout.js';
import { showOutlineBesideWriter, showOutlinePane } from './outline-pane.js';
import { isInSight, showPlace, showScrollTop } from './place.js';

/** The headings that were looked for, by id. */
let foundHeadings = new Map<string, Element>();

/** How far below the top a heading counts as reached. */
const REACHED_DISTANCE_PX = 96;

const ENTRIES_IN_LIST = 50;

const CONTENT_NAVIGATION_KEYS: ReadonlySet<string> = new Set([
  'ArrowDown',
  'ArrowUp',
  'End',
  'Home',
  'PageDown',
  'PageUp',
  ' ',
]);

/** A heading as the server writes it, with the block that knows its line. */
const HEADING =
  /<div class="source-block"[^>]*><div class="source-block-content"><h([1-5]) id=.*?<\/h\1>/gs;

const { documentContent, documentOutline, sourceEditorPane } = elements;

const clickGuard = createOutlineClickViewportGuard();
const activeViewport = createOutlineActiveViewportState();
let clickedId = '';
let outlinedPath: string | undefined;
/** All that the shown outline says, but for the lines. */
let shownOutline = '';

function outlineEntry(
  { id, title, depth, sourceLine }: OutlineItem,
  isChanged: boolean,
): HTMLElement {
  const label = createElement('span', 'outline-link-label', {}, [title]);
  const attributes = {
    type: 'button',
    'data-outline-target': id,
    'data-source-line': sourceLine,
    'aria-label': isChanged ? `${title}. ${t('changes.sectionModified')}` : null,
  };
  const className = `outline-link depth-${depth}${isChanged ? ' has-document-change' : ''}`;
  return createElement('li', '', {}, [createElement('button', className, attributes, [label])]);
}

/** Stands for changes before the first heading. */
function documentStartEntry(): HTMLElement {
  const title = t('outline.documentStart');
  const label = createElement('span', 'outline-link-label', {}, [title]);
  const attributes = {
    type: 'button',
    'data-outline-document-start': 'true',
    'aria-label': `${title}. ${t('changes.documentStartModified')}`,
  };
  const className = 'outline-link depth-1 document-start has-document-change';
  return createElement('li', '', {}, [createElement('button', className, attributes, [label])]);
}

/** About a screen of entries in each list: the browser skips those out of view as a whole. */
function outlineLists(entries: readonly HTMLElement[]): HTMLElement[] {
  const lists: HTMLElement[] = [];
  for (let start = 0; start < entries.length; start += ENTRIES_IN_LIST) {
    const listed = entries.slice(start, start + ENTRIES_IN_LIST);
    const style = `--entries: ${listed.length}`;
    lists.push(createElement('ul', 'outline-list', { style }, listed));
  }
  return lists;
}

export function hideDocumentOutline(): void {
  showOutlinePane(false);
  documentOutline.replaceChildren();
  shownOutline = '';
  state.outlineItems = [];
  foundHeadings = new Map();
  activeViewport.reset();
}

/** All headings of the document, of which only the first ones may be in the page. */
function writtenHeadings(): Element[] {
  const { currentDocument } = state;
  const html = currentDocument?.kind === 'markdown' ? currentDocument.html : '';
  const template = document.createElement('template');
  template.innerHTML = (html.match(HEADING) ?? [])
    .map((heading) => `${heading}</div></div>`)
    .join('');
  return [...template.content.querySelectorAll('h1, h2, h3, h4, h5')];
}

/** None for the document's start, which has no id. */
function headingElement(id: string): Element | undefined {
  if (!id) return undefined;
  const known = foundHeadings.get(id);
  if (known) return known;
  // Ids are the document's own and may equal one of the page around it.
  const heading = documentContent.querySelector(`#${CSS.escape(id)}`) ?? undefined;
  if (heading) foundHeadings.set(id, heading);
  return heading;
}

function drawOutline(
  items: readonly OutlineItem[],
  changedIds: readonly string[],
  isStartChanged: boolean,
): void {
  redrawList(documentOutline, 'data-outline-target', [
    createElement('header', 'document-outline-header', {}, [
      createElement('span', 'document-outline-header-label', {}, [t('outline.navigation')]),
    ]),
    ...outlineLists([
      ...(isStartChanged ? [documentStartEntry()] : []),
      ...items.map((item) => outlineEntry(item, changedIds.includes(item.id))),
    ]),
  ]);
}

/** After most edits the outline is the same, and only leads to other lines. */
function moveOutlineEntries(items: readonly OutlineItem[]): void {
  const entries = documentOutline.querySelectorAll<HTMLElement>('[data-outline-target]');
  for (const [index, { sourceLine }] of items.entries()) {
    const entry = entries[index];
    const line = String(sourceLine);
    if (entry && entry.dataset['sourceLine'] !== line) entry.dataset['sourceLine'] = line;
  }
}

function renderAfterWriting(): void {
  // The next element has the focus then, and the press that it came by is over.
  void delay(0).then(untilNothingIsPressed).then(renderDocumentOutline);
}

export function renderDocumentOutline(): void {
  hideUiTooltip();
  clickGuard.end();
  const headings = writtenHeadings();
  const items = outlineItemsFromHeadings(
    headings.map((heading) => ({
      id: heading.id,
      text: heading.textContent ?? '',
      tagName: heading.tagName,
      sourceLine: Number(
        heading.closest('[data-source-start]')?.getAttribute('data-source-start') ?? Number.NaN,
      ),
    })),
  );
  const { targetIds, beforeFirstHeading } = changedOutlineTargets(
    items,
    state.documentChangeModel.changedLines,
  );
  const hasEntries = items.length > 0 || beforeFirstHeading;
  const path = state.currentDocument?.path;
  if (path !== outlinedPath) showOutlinePane(hasEntries);
  else if (!showOutlineBesideWriter(hasEntries)) {
    elements.sourceEditorPane.addEventListener('focusout', renderAfterWriting, { once: true });
  }
  outlinedPath = path;
  if (documentOutline.hidden) {
    hideDocumentOutline();
    return;
  }
  state.outlineItems = items;
  foundHeadings = new Map();
  const titles = items.map(({ id, title, depth }) => [id, title, depth]);
  const outline = JSON.stringify([titles, targetIds, beforeFirstHeading]);
  if (outline === shownOutline) moveOutlineEntries(items);
  else drawOutline(items, targetIds, beforeFirstHeading);
  shownOutline = outline;
  updateActiveOutline(activeOutlineIdFromScroll());
}

function activeOutlineIdFromScroll(): string {
  if (state.mode === 'live' && state.sourceEditor) {
    return activeOutlineIdForSourceLine(state.sourceEditor.visibleLine(), state.outlineItems);
  }
  const limit = documentContent.getBoundingClientRect().top + REACHED_DISTANCE_PX;
  let reached = '';
  for (const { id } of state.outlineItems) {
    const heading = headingElement(id);
    // The headings below are further down, and perhaps not in the page yet.
    if (!heading || heading.getBoundingClientRect().top > limit) break;
    reached = id;
  }
  return reached;
}

function updateActiveOutline(activeId: string, preserveViewport = false): void {
  const documentPath = state.currentDocument?.path ?? '';
  const action = activeViewport.transition({ documentPath, activeId, preserveViewport });
  let active: HTMLElement | null = null;
  for (const entry of documentOutline.querySelectorAll<HTMLElement>('.outline-link')) {
    const isActive = activeId !== '' && entry.dataset['outlineTarget'] === activeId;
    entry.classList.toggle('is-active', isActive);
    entry.ariaCurrent = isActive ? 'true' : null;
    if (isActive) active = entry;
  }
  if (action === 'top') documentOutline.scrollTo({ top: 0, left: 0 });
  else if (action === 'center' && active) centerActiveOutlineButton(active);
}

function centerActiveOutlineButton(entry: HTMLElement): void {
  const distance = entry.getBoundingClientRect().top - documentOutline.getBoundingClientRect().top;
  const margin = (documentOutline.clientHeight - entry.offsetHeight) / 2;
  documentOutline.scrollTo({
    top: Math.max(0, documentOutline.scrollTop + distance - margin),
    left: 0,
  });
}

/**
 * Follows the reader. After a click in the outline the pane itself stays still, and so does the mark
 * while its heading is in view: the last sections may be too short to reach the top.
 */
export function updateOutlineFromContentScroll(): void {
  const isLed = clickGuard.preserveForContentScroll();
  const clicked = isLed && headingElement(clickedId);
  const isThere = clicked && isInSight(clicked);
  updateActiveOutline(isThere ? clickedId : activeOutlineIdFromScroll(), isLed);
}

/** Leads the reader to the heading of an entry; without an id to the document's start. */
export function showOutlined(id: string): void {
  clickGuard.begin();
  clickedId = id;
  // Live mode has no preview to scroll.
  if (state.mode !== 'live' || !state.sourceEditor) {
    readWholeDocument();
    const heading = headingElement(id);
    if (heading) showPlace(heading);
    else showScrollTop(0);
  }
  updateActiveOutline(id, true);
}

/** The reader moves on in the document: the outline may follow again. */
export function handleOutlineContentNavigationIntent(event: Event): void {
  const isOtherKey = event instanceof KeyboardEvent && !CONTENT_NAVIGATION_KEYS.has(event.key);
  const { target } = event;
  const isInDocument =
    target instanceof Node &&
    [documentContent, sourceEditorPane].some((surface) => surface.contains(target));
  if (isInDocument && !isOtherKey) clickGuard.end();
}

export function endOutlineClickGuard(): void {
  clickGuard.end();
}
