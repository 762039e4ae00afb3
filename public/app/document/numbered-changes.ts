// What a document has changed since the last commit, told by the lines that have a number beside them.
import type { DocumentPayload, MarkdownDocumentPayload } from '../../../src/types/documents.js';
import type { SourceLine } from '../../../src/types/source-lines.js';
import {
  createDocumentChangeModel,
  type DocumentChangeModel,
  emptyDocumentChangeModel,
} from '../../document-changes.js';
import { linesBetween, sortedLines } from '../../line-selection.js';
import { lineRanges } from './gutter.js';

const LINES_OF_BLOCK =
  /data-source-start="(\d+)" data-source-end="(\d+)"(?: data-source-lines="([^"]*)")?/g;

const LINE_OF_ITEM = /data-source-list-line="(\d+)"/g;

/** For each line with words the first line of the item that they stand in. */
function itemsOfLines(html: string, sourceLines: readonly SourceLine[]) {
  const firstLines = new Set(Array.from(html.matchAll(LINE_OF_ITEM), ([, line]) => Number(line)));
  let items: { readonly number: number; readonly margin: number }[] = [];
  let isBelowBlank = false;
  return sourceLines.map(({ number, text }) => {
    const margin = text.search(/[^\s>]/);
    const isBlank = margin < 0;
    const isFirst = firstLines.has(number);
    // Below a blank line an item goes on further in than it begins.
    if (isFirst || (isBelowBlank && !isBlank)) items = items.filter((item) => item.margin < margin);
    if (isFirst) items.push({ number, margin });
    isBelowBlank = isBlank;
    return isBlank ? undefined : items.at(-1)?.number;
  });
}

/**
 * What changed further down in an item is told by its first line.
 *
 * Lines that are gone are told by the line after them. Where that has no number, as a blank one, the text
 * that lost its end does it, and the next one only for a whole block.
 */
function withNumberedLines(
  model: DocumentChangeModel,
  { html, sourceLines }: MarkdownDocumentPayload,
): DocumentChangeModel {
  if (!model.changed) return model;
  const numbered = [...html.matchAll(LINES_OF_BLOCK)].flatMap(
    ([, sourceStart, sourceEnd, sourceLineRanges]) =>
      lineRanges({ sourceStart, sourceEnd, sourceLines: sourceLineRanges }),
  );
  const markedLines = model.lineDeletions.flatMap(({ beforeLine, lines }) => {
    const next = numbered.find(({ end }) => end >= beforeLine);
    if (next && next.start <= beforeLine) return [];
    // The fence below code ends it.
    const isFence = sourceLines[beforeLine - 1]?.text.trim() !== '';
    if (isFence && numbered.some(({ end }) => end === beforeLine - 1)) return beforeLine - 1;
    const textBefore = sourceLines[beforeLine - 2]?.text.trim() ?? '';
    const texts = lines.map(({ text }) => text.trim());
    const lostItsEnd = textBefore !== '' && texts[0] !== '';
    // What was joined to the text before is still there.
    const isBlockGone = texts.some(
      (text, index) => (texts[index - 1] ?? textBefore) === '' && !textBefore.includes(text),
    );
    return [...(lostItsEnd ? [beforeLine - 1] : []), ...(next && isBlockGone ? [next.start] : [])];
  });
  const numbers = new Set(numbered.flatMap(({ start, end }) => linesBetween(start, end)));
  const items = itemsOfLines(html, sourceLines);
  const itemOf = (line: number) => (numbers.has(line) ? line : (items[line - 1] ?? line));
  return {
    ...model,
    changedLines: sortedLines([...model.changedLines, ...markedLines].map(itemOf)),
    inlineDeletions: model.inlineDeletions.map((deletion) => ({
      ...deletion,
      line: itemOf(deletion.line),
    })),
  };
}

export function documentChangeModelForDocument(documentData: DocumentPayload): DocumentChangeModel {
  if (documentData.kind !== 'markdown') return emptyDocumentChangeModel();
  const { source, changeBaselineAvailable, changeBaselineSource } = documentData;
  if (source === undefined || !changeBaselineAvailable) return emptyDocumentChangeModel();
  const model = createDocumentChangeModel({
    baselineSource: changeBaselineSource ?? '',
    currentSource: source,
  });
  return withNumberedLines(model, documentData);
}
