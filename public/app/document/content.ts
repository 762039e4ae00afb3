import type { DocumentPayload, MarkdownDocumentPayload } from '../../../src/types/documents.js';
import { createElement } from '../../create-element.js';
import { enhanceImageLoadStates } from '../../image-preview.js';
import { elements } from '../core/elements.js';
import { redrawList } from '../core/redraw-list.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { markPreviewDocumentChanges } from './change-marks.js';
import {
  documentChartTooltips,
  documentDatasetViews,
  documentMermaidDiagrams,
  refreshDatasets,
  sourceChartTooltips,
} from './controllers.js';
import { showGradually } from './gradual-layout.js';
import { fitGutterTo } from './gutter.js';
import { readDocument } from './late-parts.js';
import { hideDocumentOutline } from './outline.js';
import { rewriteShownTable } from './previews/csv-table.js';
import { readonlyPreviewElement } from './previews/read-only.js';
import { rewriteShownText } from './previews/shown-text.js';
import { redrawChanges } from './redraw-changes.js';
import { enhanceTables } from './tables.js';

const { documentContent } = elements;

/** Hebrew and Arabic with its relatives. */
const RIGHT_TO_LEFT_TEXT = /[\u0590-\u08ff\ufb1d-\ufefc]/;

function letTextDecideDirection(root: ParentNode): void {
  const contents = root.querySelectorAll<HTMLElement>('.source-block-content:not(:has(> pre))');
  for (const content of contents) content.dir = 'auto';
}

function renderMarkdownDocument(
  documentData: MarkdownDocumentPayload,
  shownDocument: DocumentPayload | null,
): void {
  if (documentData.html.trim() === '') {
    documentContent.replaceChildren(createElement('p', 'empty-message', {}, [t('document.empty')]));
    return;
  }
  fitGutterTo(documentData.sourceLines);
  const mayRunFromRight = RIGHT_TO_LEFT_TEXT.test(documentData.html);
  const enhance = (root: HTMLElement) => {
    if (mayRunFromRight) letTextDecideDirection(root);
    enhanceImageLoadStates(root, { locale: state.locale });
    enhanceTables(root);
    documentDatasetViews.hydrate(root);
    documentMermaidDiagrams.hydrate(root);
    markPreviewDocumentChanges(root);
  };
  const before = shownDocument?.kind === 'markdown' ? shownDocument : null;
  if (!before || !redrawChanges(before, documentData, enhance)) {
    showGradually(readDocument(documentData), enhance);
  }
  const isSameDocument = before?.path === documentData.path;
  if (isSameDocument && before.dependencyHash !== documentData.dependencyHash) refreshDatasets();
}

/** Fills the document pane. What stays the same of the document that is shown there is kept. */
export function renderDocumentContent(
  documentData: DocumentPayload,
  shownDocument: DocumentPayload | null,
): void {
  documentContent.classList.toggle('is-readonly-preview', documentData.kind !== 'markdown');
  if (documentData.kind === 'markdown') {
    renderMarkdownDocument(documentData, shownDocument);
  } else {
    const isShown = shownDocument?.path === documentData.path;
    if (!isShown) {
      state.openedParts = new Map();
      state.shownRecords = 0;
    }
    const preview = readonlyPreviewElement(documentData);
    const shown = documentContent.firstElementChild;
    const isRewritten =
      isShown && (rewriteShownText(shown, preview) || rewriteShownTable(shown, preview));
    if (!isRewritten) {
      redrawList(documentContent, 'data-part', [preview]);
    }
    hideDocumentOutline();
  }
}

export function hideChartTooltips(): void {
  documentChartTooltips.hide();
  sourceChartTooltips.hide();
}
