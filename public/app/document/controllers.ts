// What brings charts, datasets and diagrams to life, wherever the document shows them.
import { attachChartTooltips } from '../../chart-tooltip.js';
import { attachDatasetViews } from '../../dataset-view.js';
import { attachMermaidDiagrams } from '../../mermaid-view.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { forgetLateParts } from './late-parts.js';
import { enhanceTables } from './tables.js';

const datasetViewOptions = {
  getContext: () => ({
    repo: state.currentRepo,
    file: state.currentDocument?.path ?? '',
    locale: state.locale,
  }),
  // An interval that was chosen in Preview holds in Live too.
  selections: new Map<string, string>(),
  onRendered: enhanceTables,
};
let isForPaper = false;

export const documentChartTooltips = attachChartTooltips(elements.documentContent);
export const documentDatasetViews = attachDatasetViews(
  elements.documentContent,
  datasetViewOptions,
);
export const documentMermaidDiagrams = attachMermaidDiagrams(elements.documentContent, {
  getTheme: () => (isForPaper ? 'light' : state.theme),
});

export const sourceChartTooltips = attachChartTooltips(elements.sourceEditor);
export const sourceMermaidDiagrams = attachMermaidDiagrams(elements.sourceEditor, {
  getTheme: () => state.theme,
});
const sourceDatasetViews = attachDatasetViews(elements.sourceEditor, datasetViewOptions);

/** Shows the data of all charts and tables as it is on disk now. */
export function refreshDatasets(): void {
  documentDatasetViews.refresh();
  sourceDatasetViews.refresh();
}

/** Diagrams have the colours of one theme in them, and paper is light. */
export async function drawForPaper(untilDrawn: () => Promise<void>): Promise<void> {
  isForPaper = true;
  redrawDarkDiagrams();
  await untilDrawn();
  isForPaper = false;
}

export function redrawDarkDiagrams(): void {
  if (state.theme !== 'dark') return;
  documentMermaidDiagrams.rerender();
  forgetLateParts();
}
