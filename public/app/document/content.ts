import type { DocumentPayload } from '../../../src/types/documents.js';
import { enhanceImageLoadStates } from '../../image-preview.js';
import {
  documentChartTooltips,
  documentDatasetViews,
  documentMermaidDiagrams,
} from '../core/controllers.js';
import { createElement } from '../core/create-element.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { scheduleAnchoredSourceLineGutterSync } from './gutter.js';
import { hideDocumentOutline } from './outline.js';
import { readonlyPreviewElement } from './previews/read-only.js';
import { enhanceTables } from './tables.js';

const { documentContent } = elements;

/**
 * The document's elements, before they load anything. Pictures get a key that is new with every
 * opening: the browser would otherwise show what they looked like before.
 */
function documentElements(html: string): DocumentFragment {
  const template = document.createElement('template');
  template.innerHTML = html;
  const stamp = Math.round(performance.timeOrigin) + state.documentNavigationRequestId;
  for (const image of template.content.querySelectorAll('img')) {
    const source = image.getAttribute('src') ?? '';
    if (source.startsWith('/raw?')) image.setAttribute('src', source.replace('?', `?v=${stamp}&`));
  }
  return template.content;
}

function renderMarkdownDocument(html: string): void {
  const isEmpty = html.trim() === '';
  documentContent.replaceChildren(
    isEmpty
      ? createElement('p', 'empty-message', {}, [t('document.empty')])
      : documentElements(html),
  );
  enhanceImageLoadStates(documentContent, { locale: state.locale });
  enhanceTables(documentContent);
  documentDatasetViews.hydrate(documentContent);
  documentMermaidDiagrams.hydrate(documentContent);
  scheduleAnchoredSourceLineGutterSync();
}

/** Fills the document pane; what the reader opened in it lasts until the next call. */
export function renderDocumentContent(documentData: DocumentPayload): void {
  const isMarkdown = documentData.kind === 'markdown';
  documentContent.classList.toggle('is-readonly-preview', !isMarkdown);
  if (isMarkdown) {
    renderMarkdownDocument(documentData.html);
  } else {
    documentContent.replaceChildren(readonlyPreviewElement(documentData));
    hideDocumentOutline();
  }
}

export function hideChartTooltips(): void {
  documentChartTooltips.hide();
}
