import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { isRecord, trimmedText } from '../../../public/json-value.js';
import { runInPage } from '../pages/run-in-page.js';
import type { ShellWindow } from '../shell/types.js';
import { isWorkbenchActive, liveMainWindow, state } from '../state.js';
import { desktopText } from '../texts/current-text.js';
import { ask, askWhereToSave } from '../window/dialogs.js';

/** Not every shell tells why a script has failed, so the reason comes as an answer. */
const PREPARE_FUNCTION = `async () => {
  try {
    return (await window.corvanePreparePdfExport?.()) ?? null;
  } catch ({ message }) {
    return { failure: message };
  }
}`;
const FINISH_FUNCTION = `(metadata) => window.corvaneFinishPdfExport?.(metadata)`;

/** The page writes what was typed, draws the whole document and waits for its pictures. */
const PREPARE_LIMIT_MS = 60_000;

const DEFAULT_NAME = 'Corvane Document';
/** Whole characters, also where one takes two units. */
const NAME_START = /^.{1,120}/su;

/** What the page tells of the document; it wants all of it back in the end. */
interface PdfExportMetadata {
  readonly path: string;
  readonly title?: unknown;
}

function isPdfExportMetadata(value: unknown): value is PdfExportMetadata {
  return isRecord(value) && typeof value['path'] === 'string' && value['path'] !== '';
}

/** A name that every system allows for a file, made from the document's title or its own name. */
export function pdfFileName({ title, path: documentPath }: PdfExportMetadata): string {
  const ownTitle = typeof title === 'string' ? title.trim() : '';
  const name = (ownTitle || path.posix.parse(documentPath).name || DEFAULT_NAME)
    // oxlint-disable-next-line no-control-regex
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/^\.+$/, '');
  const shortName = NAME_START.exec(name)?.[0] ?? DEFAULT_NAME;
  return /\.pdf$/i.test(shortName) ? shortName : `${shortName}.pdf`;
}

/** Null when no document is shown. */
async function preparePage({ page }: ShellWindow): Promise<PdfExportMetadata | null> {
  const answer = await runInPage(page, PREPARE_FUNCTION, [], { timeoutMs: PREPARE_LIMIT_MS });
  if (isPdfExportMetadata(answer)) return answer;
  if (isRecord(answer) && 'failure' in answer) throw new Error(trimmedText(answer.failure));
  return null;
}

type Result = 'success' | 'cancel' | 'error';

async function saveAsPdf(window: ShellWindow, metadata: PdfExportMetadata): Promise<Result> {
  const { activeServer, shell } = state;
  const file = await askWhereToSave({
    title: desktopText('dialog.exportPdf'),
    path: path.join(shell.path('documents'), pdfFileName(metadata)),
    type: { name: 'PDF', extension: 'pdf' },
  });
  if (!file) return 'cancel';
  // A link may have opened another repository meanwhile.
  if (!isWorkbenchActive() || state.activeServer !== activeServer) throw new Error();
  await writeFile(file, await window.page.printPdf());
  return 'success';
}

async function tellFailure(error: unknown): Promise<void> {
  const message = error instanceof Error ? error.message : '';
  await ask({
    type: 'error',
    message: desktopText('dialog.exportPdfFailed'),
    detail: message || 'Unknown PDF export error.',
    buttons: [desktopText('dialog.acknowledge')],
  });
}

let isExporting = false;

/** Saves the shown document where the user wants it. */
export async function exportCurrentDocumentPdf(): Promise<void> {
  const window = liveMainWindow();
  if (!window || !isWorkbenchActive() || isExporting) return;
  isExporting = true;
  let metadata: PdfExportMetadata | null = null;
  let result: Result;
  try {
    metadata = await preparePage(window);
    if (!metadata) {
      await ask({
        type: 'info',
        message: desktopText('dialog.openDocumentForPdf'),
        buttons: [desktopText('dialog.acknowledge')],
      });
      return;
    }
    result = await saveAsPdf(window, metadata);
  } catch (error) {
    result = 'error';
    await tellFailure(error);
  } finally {
    isExporting = false;
    if (metadata) await runInPage(window.page, FINISH_FUNCTION, [metadata]).catch(() => undefined);
  }
  state.telemetryClient?.recordFeature('output.pdf_export', { result });
}
