// Shows in the preview what a document has changed since the last commit.
import type { DocumentPayload, MarkdownDocumentPayload } from '../../../src/types/documents.js';
import type { SourceLine } from '../../../src/types/source-lines.js';
import {
  createDocumentChangeModel,
  type DocumentChangeModel,
  emptyDocumentChangeModel,
} from '../../document-changes.js';
import { linesBetween, sortedLines } from '../../line-selection.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setUiTooltip } from '../core/tooltips.js';
import {
  type ChangeKind,
  changedLinesWithin,
  documentChangeKindForRange,
  lineChanges,
  markChangedButtons,
  markElement,
} from './changed-lines.js';
import { renderPreviewDeletedChanges } from './deleted-text.js';
import { readWholeDocument } from './gradual-layout.js';
import { gutterButtons, lineRanges, sourceBlocks } from './gutter.js';
import { renderDocumentOutline } from './outline.js';

const { documentContent, documentDeletionsToggle } = elements;

/** The parts of a block that are marked alone when only their line changed. */
const LINE_ATTRIBUTES = [
  'data-source-code-line',
  'data-source-list-line',
  'data-source-table-line',
  'data-source-table-end',
];

const LINES_OF_BLOCK =
  /data-source-start="(\d+)" data-source-end="(\d+)"(?: data-source-lines="([^"]*)")?/g;

const LINE_OF_ITEM = /data-source-list-line="(\d+)"/g;

/** For each line with words the first line of the item that they stand in. */
function itemsOfLines(html: string, sourceLines: readonly SourceLine[]) {
  const firstLines = new Set(Array.from(html.matchAll(LINE_OF_ITEM), ([, line]) => Number(line)));
  let items: { readonly number: number; readonly margin: number }[] = [];
  let isBelowBlank = false;
  return sourceLines.map(({ number, text }) => {
    const margin = text.search(/[^\s>]/);
    const isBlank = margin < 0;
    const isFirst = firstLines.has(number);
    // Below a blank line an item goes on further in than it begins.
    if (isFirst || (isBelowBlank && !isBlank)) items = items.filter((item) => item.margin < margin);
    if (isFirst) items.push({ number, margin });
    isBelowBlank = isBlank;
    return isBlank ? undefined : items.at(-1)?.number;
  });
}

/**
 * What changed further down in an item is told by its first line.
 *
 * Lines that are gone are told by the line after them. Where that has no number, as a blank one, the text
 * that lost its end does it, and the next one only for a whole block.
 */
function withNumberedLines(
  model: DocumentChangeModel,
  { html, sourceLines }: MarkdownDocumentPayload,
): DocumentChangeModel {
  if (!model.changed) return model;
  const numbered = [...html.matchAll(LINES_OF_BLOCK)].flatMap(
    ([, sourceStart, sourceEnd, sourceLineRanges]) =>
      lineRanges({ sourceStart, sourceEnd, sourceLines: sourceLineRanges }),
  );
  const markedLines = model.lineDeletions.flatMap(({ beforeLine, lines }) => {
    const next = numbered.find(({ end }) => end >= beforeLine);
    if (next && next.start <= beforeLine) return [];
    // The fence below code ends it.
    const isFence = sourceLines[beforeLine - 1]?.text.trim() !== '';
    if (isFence && numbered.some(({ end }) => end === beforeLine - 1)) return beforeLine - 1;
    const textBefore = sourceLines[beforeLine - 2]?.text.trim() ?? '';
    const texts = lines.map(({ text }) => text.trim());
    const lostItsEnd = textBefore !== '' && texts[0] !== '';
    // What was joined to the text before is still there.
    const isBlockGone = texts.some(
      (text, index) => (texts[index - 1] ?? textBefore) === '' && !textBefore.includes(text),
    );
    return [...(lostItsEnd ? [beforeLine - 1] : []), ...(next && isBlockGone ? [next.start] : [])];
  });
  const numbers = new Set(numbered.flatMap(({ start, end }) => linesBetween(start, end)));
  const items = itemsOfLines(html, sourceLines);
  const itemOf = (line: number) => (numbers.has(line) ? line : (items[line - 1] ?? line));
  return {
    ...model,
    changedLines: sortedLines([...model.changedLines, ...markedLines].map(itemOf)),
    inlineDeletions: model.inlineDeletions.map((deletion) => ({
      ...deletion,
      line: itemOf(deletion.line),
    })),
  };
}

export function documentChangeModelForDocument(documentData: DocumentPayload): DocumentChangeModel {
  if (documentData.kind !== 'markdown') return emptyDocumentChangeModel();
  const { source, changeBaselineAvailable, changeBaselineSource } = documentData;
  if (source === undefined || !changeBaselineAvailable) return emptyDocumentChangeModel();
  const model = createDocumentChangeModel({
    baselineSource: changeBaselineSource ?? '',
    currentSource: source,
  });
  return withNumberedLines(model, documentData);
}

/** Draws all marks anew, for another text or after a switch of the deletions. */
export function refreshDocumentChangePresentation(): void {
  resetPreviewDocumentChangePresentation();
  updateDocumentDeletionsToggle();
  if (state.currentDocument?.kind !== 'markdown') return;
  const model = state.documentChangeModel;
  const showsDeletions = state.showDeletedChanges && model.hasDeletions;
  if (showsDeletions) readWholeDocument();
  markPreviewDocumentChanges(documentContent);
  if (showsDeletions) renderPreviewDeletedChanges(model);
  renderDocumentOutline();
}

export function toggleDeletedDocumentChanges(): void {
  if (!state.documentChangeModel.hasDeletions) return;
  state.showDeletedChanges = !state.showDeletedChanges;
  state.sourceEditor?.setShowDeletedChanges(state.showDeletedChanges);
  refreshDocumentChangePresentation();
}

function updateDocumentDeletionsToggle(): void {
  const { hasDeletions } = state.documentChangeModel;
  const areShown = hasDeletions && state.showDeletedChanges;
  const label = t(areShown ? 'action.hideDeletedChanges' : 'action.showDeletedChanges');
  documentDeletionsToggle.hidden = !hasDeletions;
  documentDeletionsToggle.setAttribute('aria-pressed', String(areShown));
  documentDeletionsToggle.setAttribute('aria-label', label);
  const hiddenLabel = documentDeletionsToggle.querySelector('[data-document-deletions-label]');
  if (hiddenLabel) hiddenLabel.textContent = label;
  const detail = t('changes.deletionsHint');
  setUiTooltip(documentDeletionsToggle, label, { detail, placement: 'bottom-end' });
}

function resetPreviewDocumentChangePresentation(): void {
  for (const element of documentContent.querySelectorAll('[data-document-deleted-preview]')) {
    element.remove();
  }
  const marked = documentContent.querySelectorAll<HTMLElement>('[data-document-change-kind]');
  for (const element of marked) {
    element.classList.remove(
      'document-change-content',
      'is-document-change',
      'is-added',
      'is-modified',
    );
    delete element.dataset['documentChangePreview'];
    delete element.dataset['documentChangeKind'];
  }
}

function previewChangeTargetForLine(line: number, block: HTMLElement): HTMLElement {
  for (const attribute of LINE_ATTRIBUTES) {
    const part = block.querySelector<HTMLElement>(`[${attribute}="${line}"]`);
    if (part) return part;
  }
  return block;
}

function markPreviewChangeTarget(target: HTMLElement, kind: ChangeKind): void {
  const wasModified = target.dataset['documentChangeKind'] === 'modified';
  target.classList.add('document-change-content');
  target.dataset['documentChangePreview'] = 'true';
  markElement(target, wasModified ? 'modified' : kind);
}

/** Marks what is in the page; the end of a long document comes later. */
export function markPreviewDocumentChanges(root: HTMLElement): void {
  const changes = lineChanges(state.documentChangeModel);
  if (changes.size === 0) return;
  markChangedButtons(changes, gutterButtons(root));
  const { changedLines } = state.documentChangeModel;
  const [first = 0, last = 0] = [changedLines[0], changedLines.at(-1)];
  for (const block of sourceBlocks(root)) {
    const { sourceStart, sourceEnd } = block.dataset;
    if (Number(sourceEnd) < first || Number(sourceStart) > last) continue;
    for (const range of lineRanges(block.dataset)) {
      const lines = changedLinesWithin(changes, range);
      const kind = documentChangeKindForRange(changes, lines);
      for (const line of lines)
        markPreviewChangeTarget(previewChangeTargetForLine(line, block), kind);
    }
  }
}
