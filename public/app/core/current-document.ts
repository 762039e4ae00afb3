// Which document the page shows, and whose answers count.
import { parseDelimitedRecords } from '../../../src/content/delimited-data.js';
import type { DocumentPayload } from '../../../src/types/documents.js';
import type { SourceLine } from '../../../src/types/source-lines.js';
import { withLineFeeds } from '../../document-changes.js';
import { fileAddress } from '../../file-address.js';
import {
  hashFromLines,
  linesAfterEdit,
  linesBetween,
  sourceLinesFromMarkdown,
} from '../../line-selection.js';
import { apiUrl } from './requests.js';
import { state } from './state.js';

/** What background work remembers of the document it began with. */
interface DocumentRequest {
  readonly path: string;
  readonly repoId: string;
  readonly navigationRequestId: number;
}

/** Makes every answer that is still on its way stale. */
export function beginDocumentNavigation(): number {
  state.documentNavigationRequestId += 1;
  return state.documentNavigationRequestId;
}

/** Whether keys are meant for something else than the shown document. */
export function isDocumentAwaited(): boolean {
  const { awaited, currentFile, currentDocument } = state;
  return awaited === 'document' ? currentFile !== currentDocument?.path : awaited !== null;
}

/** The page makes the line buttons itself, a third of a document's markup. */
export function documentUrl(path: string): string {
  return apiUrl('/api/document', { file: path, locale: state.locale, lineButtons: 'late' });
}

export function currentDocumentRequest(): DocumentRequest | null {
  const path = state.currentDocument?.path;
  if (!path) return null;
  const { currentRepo: repoId, documentNavigationRequestId: navigationRequestId } = state;
  return { path, repoId, navigationRequestId };
}

/** Whether the document is still shown for which background work began. */
export function isCurrentDocumentRequest(
  request: DocumentRequest | null,
  answer?: { readonly path: string; readonly repo: string },
): boolean {
  return (
    request !== null &&
    state.currentDocument?.path === request.path &&
    state.currentRepo === request.repoId &&
    state.documentNavigationRequestId === request.navigationRequestId &&
    (!answer || (answer.path === request.path && answer.repo === request.repoId))
  );
}

/** The lines as they read now, what is typed and not yet saved included. */
export function shownSourceLines(): readonly SourceLine[] {
  const { currentDocument } = state;
  if (!currentDocument) return [];
  const source = currentDocument.kind === 'markdown' ? currentDocument.source : undefined;
  return source === undefined ? currentDocument.sourceLines : sourceLinesFromMarkdown(source);
}

/** A file's text line by line, as it is shown: a record of a CSV file may take several. */
function textOf(document: DocumentPayload): string {
  if (document.kind === 'csv') {
    const records = parseDelimitedRecords(document.text, ',', { lenient: true });
    return records.map((record) => record.join().replaceAll('\n', ' ')).join('\n');
  }
  if ('text' in document) return document.text;
  const source = document.kind === 'markdown' ? document.source : undefined;
  // Who may only read gets the lines alone.
  return source === undefined
    ? document.sourceLines.map(({ text }) => text).join('\n')
    : withLineFeeds(source);
}

/** Where lines of a file stand in a newer text of it. */
export function linesInNewerText(
  lines: Iterable<number>,
  before: DocumentPayload,
  after: DocumentPayload,
): number[] {
  return linesAfterEdit(lines, textOf(before), textOf(after));
}

/** Where a line stands in a newer text, or else the next one that is still there. */
export function lineInNewerText(
  line: number,
  before: DocumentPayload,
  after: DocumentPayload,
): number | undefined {
  const text = textOf(before);
  const texts = text.split('\n');
  // Any text has blank lines.
  const others = linesBetween(line + 1, texts.length).filter((other) => texts[other - 1]?.trim());
  return linesAfterEdit([line, ...others], text, textOf(after))[0];
}

/** Where a line of the rendered document stands by now: what was typed since is drawn after its save. */
export function lineAsTyped(line: number): number {
  const { currentDocument } = state;
  if (currentDocument?.kind !== 'markdown') return line;
  const { source, ...rendered } = currentDocument;
  return source === undefined ? line : (lineInNewerText(line, rendered, currentDocument) ?? line);
}

/** The page's address names the document that a reload is to show; moving through documents is the tabs' own history. */
export function replaceCurrentDocumentUrl(): void {
  const repo = state.currentRepo;
  const shown = state.currentDocument?.path ?? '';
  const file = isDocumentAwaited() ? state.currentFile : shown;
  const hash = file === shown ? hashFromLines(state.selectedLines) : '';
  const address = fileAddress({ pathname: '/', repo, file, hash });
  const { pathname, search, hash: shownHash } = window.location;
  // The browser takes its time for this, and the document is shown anew after every save.
  if (window.history.state !== null && pathname + search + shownHash === address) return;
  window.history.replaceState({ repo, file }, '', address);
}
