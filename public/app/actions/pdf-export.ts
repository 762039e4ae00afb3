import type { ViewMode } from '../../../src/types/preferences.js';
import { modeFromStorageValue } from '../../mode-preference.js';
import { elements } from '../core/elements.js';
import { state } from '../core/state.js';
import { hideChartTooltips } from '../document/content.js';
import { drawForPaper, redrawDarkDiagrams } from '../document/controllers.js';
import { focusActiveDocumentSurface } from '../document/focus.js';
import { isWaiting, latePartsIn } from '../document/late-parts.js';
import { prepareForPaper } from '../document/paper.js';
import { refreshCurrentDocument } from './refresh-document.js';
import { setMode } from './set-mode.js';
import { flushPendingSourceSync } from './writing/save.js';

/** A long text takes its time to be saved, and diagrams and datasets to be drawn. */
const PATIENCE_MS = 10_000;
/** Pictures may hang on a slow disk or a broken link. */
const PICTURE_PATIENCE_MS = 3000;

/** What the desktop app is told of the document, and gives back once it is printed. */
interface PdfExportMetadata {
  readonly path: string;
  readonly title: string;
  readonly restoreMode: ViewMode;
}

const nextAnimationFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
const passing = { persist: false, focus: false };

/** Whether the editor had the keys: it loses them when it is hidden. */
let wasWriting = false;

async function waitForPdfExportSurface(): Promise<void> {
  await document.fonts.ready;
  prepareForPaper();
  const begun = performance.now();
  const isAwaited = (part: HTMLElement) => {
    const patience = part instanceof HTMLImageElement ? PICTURE_PATIENCE_MS : PATIENCE_MS;
    return isWaiting(part) && performance.now() - begun < patience;
  };
  do {
    await nextAnimationFrame();
  } while (latePartsIn(elements.documentContent).some(isAwaited));
  await nextAnimationFrame();
}

/** Gets the shown document ready to be printed; null without one. */
async function preparePdfExport(): Promise<PdfExportMetadata | null> {
  const { mode: restoreMode } = state;
  if (!state.currentDocument) return null;
  try {
    await flushPendingSourceSync({ limitMs: PATIENCE_MS });
  } catch (error) {
    throw new Error('Source sync failed before PDF export.', { cause: error });
  }
  // The preview follows a save by itself, but the paper cannot wait for it.
  await refreshCurrentDocument();
  hideChartTooltips();
  wasWriting = elements.sourceEditor.contains(document.activeElement);
  setMode('preview', passing);
  await drawForPaper(waitForPdfExportSurface);
  const { currentDocument } = state;
  return (
    currentDocument && { path: currentDocument.path, title: currentDocument.title, restoreMode }
  );
}

function finishPdfExport(metadata?: Partial<PdfExportMetadata> | null): void {
  redrawDarkDiagrams();
  const mode = modeFromStorageValue(metadata?.restoreMode);
  if (mode !== state.mode) setMode(mode, passing);
  if (wasWriting) focusActiveDocumentSurface();
  wasWriting = false;
}

/** The desktop app calls these by name. */
export function offerPdfExport(): void {
  Object.assign(window, {
    corvanePreparePdfExport: preparePdfExport,
    corvaneFinishPdfExport: finishPdfExport,
  });
}
