import type { SourceLineRange } from '../../../src/types/source-lines.js';
import { createElement } from '../../create-element.js';
import type { DocumentChangeModel, InlineDeletion, LineDeletion } from '../../document-changes.js';
import { elements } from '../core/elements.js';
import { t } from '../core/start-values.js';
import { lineRanges, sourceBlocks } from './gutter.js';

const { documentContent } = elements;

/** Keeps the height of a line without text. */
const EMPTY_LINE = '\u200B';

interface BlockLines extends SourceLineRange {
  readonly block: HTMLElement;
}

/** Shows the text that is gone where it stood. */
export function renderPreviewDeletedChanges({
  inlineDeletions,
  lineDeletions,
}: DocumentChangeModel): void {
  const lines = sourceBlocks(documentContent).flatMap((block) =>
    lineRanges(block.dataset).map((range): BlockLines => ({ block, ...range })),
  );
  renderPreviewInlineDeletions(inlineDeletions, lines);
  for (const deletion of lineDeletions) {
    // An empty line has no block: what was deleted before it stands before the next one.
    const next = lines.find(({ end }) => end >= deletion.beforeLine);
    const deletedLines = previewDeletedLinesBlock(deletion);
    if (next) next.block.before(deletedLines);
    else documentContent.append(deletedLines);
  }
}

function renderPreviewInlineDeletions(
  deletions: readonly InlineDeletion[],
  lines: readonly BlockLines[],
): void {
  for (const { line, text } of deletions) {
    const owner = lines.find(({ start, end }) => start <= line && line <= end);
    const content = owner?.block.querySelector(':scope > .source-block-content');
    if (!content) continue;
    let hint = content.querySelector(':scope > .document-preview-inline-deletions');
    if (!hint) {
      hint = createElement('div', 'document-preview-inline-deletions', {
        'data-document-deleted-preview': 'true',
      });
      content.prepend(hint);
    }
    const label = t('changes.deletedText', { text });
    const attributes = { 'data-source-line': line, 'aria-label': label };
    hint.append(
      createElement('span', 'document-preview-deleted-inline', attributes, [text || EMPTY_LINE]),
    );
  }
}

function previewDeletedLinesBlock({ lines }: LineDeletion): HTMLElement {
  const markers: HTMLElement[] = [];
  const rows: HTMLElement[] = [];
  for (const { number, text } of lines) {
    const label = t('changes.deletedLine', { line: number });
    const marker = 'document-preview-deleted-line-marker';
    markers.push(createElement('span', marker, { 'aria-label': label }, ['\u2212']));
    const attributes = { 'aria-label': `${label}: ${text}` };
    // Whoever copies deleted paragraphs gets a blank line between them.
    const content = text || createElement('br');
    rows.push(createElement('li', 'document-preview-deleted-line', attributes, [content]));
  }
  const gutter = 'source-line-gutter document-preview-deleted-gutter';
  const attributes = { 'data-document-deleted-preview': 'true' };
  return createElement('div', 'source-block document-preview-deleted-block', attributes, [
    createElement('div', gutter, { 'aria-label': t('changes.deletionsHint') }, markers),
    createElement('div', 'source-block-content', {}, [
      createElement('ul', 'document-preview-deleted-lines', {}, rows),
    ]),
  ]);
}
