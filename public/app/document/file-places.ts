// Where the lines of any shown file stand: of a document, of a table, or of a text as it is written.
import { elements } from '../core/elements.js';
import type { Place } from '../core/state/document.js';
import { fillUntil } from './previews/late-content.js';
import { elementOfLine, firstElementInSight, firstReachingBelow, lineOf } from './source-places.js';

const { documentContent } = elements;

function shownTable(): HTMLTableElement | null {
  return documentContent.querySelector('.file-preview-table table');
}

function shownText(): Text | null {
  const text = documentContent.querySelector('.file-preview-code code')?.firstChild;
  return text instanceof Text ? text : null;
}

/** The beginning of a line; a text has no elements for them. */
function lineOfText(text: Text, line: number): Range {
  const { data } = text;
  let start = 0;
  for (let number = 1; number < line; number += 1) {
    const end = data.indexOf('\n', start) + 1;
    // Behind the last line break nothing has a place.
    if (end === 0 || end === data.length) break;
    start = end;
  }
  const range = new Range();
  range.setStart(text, start);
  range.setEnd(text, Math.min(start + 1, text.length));
  return range;
}

/** What shows a line of the file, made where the reader has not been yet. Not everything has a line. */
export function placeOfLine(line: number | undefined): Place['element'] | undefined {
  if (!line) return undefined;
  const table = shownTable();
  const text = shownText();
  if (!table) return text ? lineOfText(text, line) : elementOfLine(line);
  fillUntil(table, () => table.rows.length >= line);
  return table.rows[line - 1];
}

export function firstLineInSight(): Place['element'] | undefined {
  const { top } = documentContent.getBoundingClientRect();
  const table = shownTable();
  if (table) {
    const part = firstReachingBelow(top, [...table.tBodies]);
    return part && firstReachingBelow(top, [...part.rows]);
  }
  const text = shownText();
  if (!text?.parentElement) return firstElementInSight();
  // Its lines do not wrap, so all are as high.
  const height = Number.parseFloat(getComputedStyle(text.parentElement).lineHeight);
  const above = top - lineOfText(text, 1).getBoundingClientRect().top;
  return lineOfText(text, Math.max(0, Math.ceil(above / height)) + 1);
}

export function lineOfPlace(element: Place['element']): number {
  if (element instanceof Range) {
    return shownText()?.data.slice(0, element.startOffset).split('\n').length ?? NaN;
  }
  const isRow = element instanceof HTMLTableRowElement && shownTable()?.contains(element);
  return isRow ? element.rowIndex + 1 : lineOf(element);
}
