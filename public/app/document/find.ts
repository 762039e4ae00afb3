// Finds a text in what is shown: the rendered document, or its source while somebody edits it.
import { findTextRanges, nextSearchIndex } from '../../document-search.js';
import { recordTelemetryFeature } from '../../telemetry.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import {
  clearHighlights,
  highlight,
  highlightInLiveBlocks,
  leaveHighlightRules,
} from './find-marks.js';
import { focusActiveDocumentSurface } from './focus.js';
import { readWholeDocument } from './gradual-layout.js';
import { showPlace, showScrollTop } from './place.js';
import { makeAllContent } from './previews/late-content.js';
import { isEditingModeName } from './view-mode.js';

/** A longer selection is hardly what somebody looks for. */
const LONGEST_SELECTION = 160;

const {
  documentContent,
  documentSearch,
  documentSearchInput,
  documentSearchCount,
  documentSearchPrevious,
  documentSearchNext,
} = elements;

/** Leads back to where the reader was before the first letters of a search were found elsewhere. */
let returnToReader: (() => void) | null = null;

/** The mode and the document that a search goes through. */
let searchedText = '';

const searchedEditor = () => (isEditingModeName(state.mode) ? state.sourceEditor : null);

function selectedDocumentSearchText(): string {
  const selected = searchedEditor()?.selectedText() ?? document.getSelection()?.toString() ?? '';
  const text = selected.trim();
  return text.length <= LONGEST_SELECTION && !/[\r\n]/.test(text) ? text : '';
}

function updateDocumentSearchControls(): void {
  const count = state.documentSearchMatches.length;
  documentSearchCount.textContent = `${state.documentSearchIndex + 1} / ${count}`;
  documentSearchPrevious.disabled = count === 0;
  documentSearchNext.disabled = count === 0;
  const isVain = state.documentSearchQuery !== '' && count === 0 && !documentSearch.hidden;
  documentSearch.classList.toggle('has-no-results', isVain);
}

function clearMarks(): void {
  clearHighlights();
  state.sourceEditor?.clearSearchMatches();
}

/** A line may be longer than the screen is wide: it scrolls by itself, or the document does. */
function scrollSideways(match: Range, element: Element): void {
  for (let area: Element | null = element; area; area = area.parentElement) {
    const { left, right } = match.getBoundingClientRect();
    const frame = area.getBoundingClientRect();
    const isInSight = left >= frame.left && right <= frame.right;
    if (!isInSight) area.scrollLeft += left - frame.left - frame.width / 2;
    if (area === documentContent) return;
  }
}

/** Brings the current match of the rendered document into view, out of whatever is closed. */
function revealInPreview(): void {
  const found = state.documentSearchMatches[state.documentSearchIndex]?.range;
  const place = found?.startContainer;
  const element = place instanceof Element ? place : place?.parentElement;
  if (!found || !element) return;
  for (
    let details = element.closest('details');
    details;
    details = details.parentElement?.closest('details') ?? null
  ) {
    details.open = true;
  }
  const match = document.createRange();
  match.setStart(found.startContainer, found.startOffset);
  match.setEnd(found.endContainer, found.endOffset);
  // A file of plain text is one element.
  const { top, height } = match.getBoundingClientRect();
  const offset = top - element.getBoundingClientRect().top;
  showPlace(element, (documentContent.clientHeight - height) / 2 - offset);
  scrollSideways(match, element);
  state.tabStart = element.closest('a') ?? (place instanceof Text ? place : element);
}

function showMatches(reveal: boolean): void {
  const { documentSearchMatches: matches, documentSearchIndex: index } = state;
  const editor = searchedEditor();
  clearMarks();
  if (matches.length > 0 && editor) {
    editor.setSearchMatches(matches, index, { reveal });
    requestAnimationFrame(() => {
      const found = highlightInLiveBlocks()?.startContainer.parentElement;
      // To the editor a table is one thing, whatever is scrolled in it.
      if (reveal)
        found?.scrollIntoView({ block: 'center', inline: 'nearest', behavior: 'instant' });
    });
  } else if (matches.length > 0) {
    const ranges = matches.flatMap(({ range }) => range ?? []);
    highlight(documentContent, ranges, ranges[index]);
    if (reveal) revealInPreview();
  }
  updateDocumentSearchControls();
}

function findMatches(): typeof state.documentSearchMatches {
  const { documentSearchQuery: query, currentDocument } = state;
  if (query === '' || !currentDocument) return [];
  const editor = searchedEditor();
  if (editor) return editor.findMatches(query);
  readWholeDocument();
  makeAllContent(documentContent);
  return findTextRanges(documentContent, query);
}

/** Whoever goes elsewhere while they search goes on from there. */
export function stayWithReader(): void {
  returnToReader = null;
}

function keepReader(): () => void {
  const { scrollTop } = documentContent;
  return searchedEditor()?.keepPlace() ?? (() => showScrollTop(scrollTop));
}

/** Looks again in a text that has changed; the current match stays unless it is gone. */
export function refreshDocumentSearch({ restart = false, reveal = false } = {}): void {
  if (documentSearch.hidden) return;
  const matches = findMatches();
  const { documentSearchIndex: index } = state;
  const isMatch = !restart && index >= 0 && index < matches.length;
  state.documentSearchMatches = matches;
  state.documentSearchIndex = isMatch ? index : Math.min(0, matches.length - 1);
  const text = `${state.mode} ${state.currentDocument?.path}`;
  if (text !== searchedText) returnToReader = null;
  searchedText = text;
  if (restart && matches.length > 0) returnToReader ??= keepReader();
  else if (restart && state.documentSearchQuery !== '') {
    returnToReader?.();
    returnToReader = null;
  }
  showMatches(reveal);
}

/** Each search counts once, however many letters it has. */
function countSearch(): void {
  const isSearch = state.documentSearchQuery.trim() !== '';
  if (isSearch && !state.documentSearchTelemetryActive) {
    recordTelemetryFeature('navigation.document_search');
  }
  state.documentSearchTelemetryActive = isSearch;
}

export function searchDocument(query: string): void {
  state.documentSearchQuery = query;
  countSearch();
  refreshDocumentSearch({ restart: true, reveal: true });
}

export function moveDocumentSearch(direction: 1 | -1): void {
  const { documentSearchIndex: index, documentSearchMatches: matches } = state;
  if (matches.length === 0) return;
  state.documentSearchIndex = nextSearchIndex(index, matches.length, direction);
  returnToReader = null;
  showMatches(true);
}

export function openDocumentSearch(): void {
  if (!documentSearch.contains(document.activeElement)) {
    state.documentSearchReturnFocus = document.activeElement;
  }
  if (documentSearch.hidden) {
    documentSearch.hidden = false;
    documentSearchInput.value = state.documentSearchQuery || selectedDocumentSearchText();
    searchDocument(documentSearchInput.value);
  }
  // At once: what is typed next must not go into the document.
  documentSearchInput.focus({ preventScroll: true });
  documentSearchInput.select();
}

/** The query stays for the next time. */
export function closeDocumentSearch({ restoreFocus = true } = {}): void {
  if (documentSearch.hidden) return;
  documentSearch.hidden = true;
  const match = state.documentSearchMatches[state.documentSearchIndex];
  clearMarks();
  leaveHighlightRules();
  state.documentSearchMatches = [];
  state.documentSearchIndex = -1;
  state.documentSearchTelemetryActive = false;
  returnToReader = null;
  updateDocumentSearchControls();
  const returnTo = state.documentSearchReturnFocus;
  state.documentSearchReturnFocus = null;
  if (!restoreFocus) return;
  // From the match the reader goes on with the whole document.
  const isLeft = match?.range && documentContent.contains(returnTo);
  const isThere =
    returnTo instanceof HTMLElement && returnTo !== document.body && returnTo.isConnected;
  if (isThere && !isLeft && !returnTo.closest('[hidden]') && !documentSearch.contains(returnTo)) {
    returnTo.focus({ preventScroll: true });
  } else {
    focusActiveDocumentSurface();
  }
  // Who goes on typing sees the match, and not where the cursor was before.
  if (match && elements.sourceEditor.contains(document.activeElement)) {
    state.sourceEditor?.selectText(match);
  }
}
