import { ChangeSet } from '@codemirror/state';
import { findLine } from '../../../../public/found-lines.js';
import { wordChanges } from './newer-text.js';

/** A text with the cursor of whoever writes in it. */
export interface WritersPlace {
  readonly text: string;
  readonly cursor: number;
}

type Lines = readonly string[];

const isBlank = (line: string | undefined) => line?.trim() === '';

const startOf = (lines: Lines, line: number) =>
  lines.slice(0, line).reduce((offset, { length }) => offset + length + 1, 0);

/** What stands before the words of an item or a quote. */
const MARKERS = /^[\s>]*(?:(?:[-*+]|\d+[.)])(?:[ \t]+|$)(?:\[.\](?:[ \t]+|$))?)*/;

const markersOf = (line: string) => MARKERS.exec(line)?.[0] ?? '';

const isEmpty = (line: string) => markersOf(line) === line;

/** Whoever wrote a blank before they paused goes on with the next word. */
function withBlankAt(text: string, cursor: number, blank: string): WritersPlace {
  if (blank === '') return { text, cursor };
  const there = /[ \t]*$/.exec(text.slice(0, cursor))?.[0].length ?? 0;
  const missing = blank.slice(there);
  const gap = /\S/.test(text.charAt(cursor)) ? ' ' : '';
  return {
    text: text.slice(0, cursor) + missing + gap + text.slice(cursor),
    cursor: cursor + missing.length,
  };
}

/**
 * Where a writer goes on in a newer text: in their own line, wherever others put it. The blank or the
 * empty line that they just made stays, and where their line has gone there is an empty one.
 */
export function placeInNewerText({ text, cursor }: WritersPlace, newer: string): WritersPlace {
  const [before = [], after = []] = [text, newer].map((each) => each.split('\n'));
  const line = text.slice(0, cursor).split('\n').length - 1;
  const own = before[line] ?? '';
  const column = cursor - startOf(before, line);
  const found = findLine(before, after, line);
  const isFound = found.after.start < found.after.end;

  if (isFound && !isEmpty(own)) {
    const [old = '', now = ''] = [
      before.slice(found.before.start, found.before.end),
      after.slice(found.after.start, found.after.end),
    ].map((lines) => lines.join('\n'));
    const changes = wordChanges(old, now);
    const offset = cursor - startOf(before, found.before.start);
    // Among words that others replaced there is no place: it goes on behind them.
    const inside = changes.find(({ from, to }) => from < offset && offset < to);
    const place =
      startOf(after, found.after.start) +
      ChangeSet.of([...changes], old.length).mapPos(inside?.to ?? offset);
    const isAtEnd = isBlank(own.slice(column)) || /^(?:\n|$)/.test(newer.slice(place, place + 1));
    return withBlankAt(
      newer,
      place,
      isAtEnd ? (/[ \t]*$/.exec(own.slice(0, column))?.[0] ?? '') : '',
    );
  }

  const isEmptyThere = isFound && isEmpty(after[found.after.start] ?? '');
  const at = isEmptyThere ? found.after.start : found.after.end;
  const rest = after.slice(isEmptyThere ? at + 1 : at);
  const ownLine = markersOf(own);
  // As much room around it as before, so that its words join no others.
  const above = isBlank(before[line - 1]) && at > 0 && !isBlank(after[at - 1]) ? [''] : [];
  const below = isBlank(before[line + 1]) && rest.length > 0 && !isBlank(rest[0]) ? [''] : [];
  const lines = [...after.slice(0, at), ...above, ownLine, ...below, ...rest];
  const start = startOf(lines, at + above.length);
  return { text: lines.join('\n'), cursor: start + (isEmpty(own) ? column : ownLine.length) };
}
