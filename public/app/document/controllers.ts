// What brings charts, datasets and diagrams to life, wherever the document shows them.
import { attachChartTooltips } from '../../chart-tooltip.js';
import { attachDatasetViews } from '../../dataset-view.js';
import { attachMermaidDiagrams } from '../../mermaid-view.js';
import { enhanceTables } from './tables.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';

export const documentChartTooltips = attachChartTooltips(elements.documentContent);

export const documentDatasetViews = attachDatasetViews(elements.documentContent, {
  getContext: () => ({
    repo: state.currentRepo,
    file: state.currentDocument?.path ?? state.currentFile,
    locale: state.locale,
  }),
  onRendered: enhanceTables,
});

export const documentMermaidDiagrams = attachMermaidDiagrams(elements.documentContent, {
  getTheme: () => state.theme,
});
