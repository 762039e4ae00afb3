// Shows in the preview what a document has changed since the last commit.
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
