import type { DocumentPayload } from '../../../src/types/documents.js';
import { elements } from '../core/elements.js';

export function renderDocumentContent(documentData: DocumentPayload): void {
  elements.documentContent.innerHTML = 'html' in documentData ? documentData.html : '';
}

export function hideChartTooltips(): void {}
