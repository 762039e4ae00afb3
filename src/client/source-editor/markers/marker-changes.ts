import type { EditorState, Line, TransactionSpec } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import {
  belongingsAt,
  columnOf,
  countedAnew,
  countedWithout,
  isLoose,
  markerBelow,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  textColumnOf,
} from '../items/list-items.js';
import { marginAt } from '../margins.js';
import {
  isGap,
  isHeading,
  isItem,
  type Marker,
  type Place,
  textEndBefore,
  UNDERLINE,
  whatStandsAt,
  withBlanks,
  wordsEndAt,
} from '../text-structure.js';

interface MarkedPlace extends Place {
  /** The innermost one of the line. */
  readonly marker: Marker;
  readonly isEmpty: boolean;
  /** Whether the marker is one of an item within another one. */
  readonly isNested: boolean;
}

/** What stands at a lone cursor in a line with a marker; null elsewhere, and where nothing may change. */
export function markedPlace(state: EditorState): MarkedPlace | null {
  const { ranges, main } = state.selection;
  if (state.readOnly || ranges.length > 1 || !main.empty) return null;
  const place = whatStandsAt(state, main.head);
  const marker = place.markers.at(-1);
  if (!marker || place.isLiteral) return null;
  const around = place.containers.at(-2);
  return {
    ...place,
    marker,
    isEmpty: place.wordsFrom === place.line.to,
    isNested: isItem(marker.block) && around !== undefined && isItem(around),
  };
}

/** Whether a line, counted from 1, has more than the marks of a quote. */
function hasText({ doc }: EditorState, line: number): boolean {
  return line >= 1 && line <= doc.lines && !isGap(doc.line(line).text);
}

/** Whether a line would make a heading of a text right above it. */
function isUnderline({ doc }: EditorState, line: number): boolean {
  return line <= doc.lines && UNDERLINE.test(doc.line(line).text);
}

/**
 * Takes the innermost marker of a line away. A text right below an item or a quote would belong to it,
 * though it stands at the margin, so empty lines keep them apart.
 */
export function withoutMarker(state: EditorState, place: MarkedPlace): TransactionSpec {
  const { line, markers, marker, isNested } = place;
  const { block, from, to } = marker;
  const item = isItem(block) ? block : null;
  const whole = item?.parent ?? block;
  const last = state.doc.lineAt(Math.max(line.to, item?.to ?? 0));
  const margin = line.text.slice(0, from - line.from);
  const isFirstOfLine = !markers.slice(0, -1).some((outer) => isItem(outer.block));
  const isBelow = isFirstOfLine && (isNested || isHeading(block) || whole.from < line.from);
  const above = isBelow && hasText(state, line.number - 1) ? `${margin.trimEnd()}\n` : '';
  const below = last.number + 1;
  const isAbove =
    (isHeading(block) || whole.to > last.to || isUnderline(state, below)) && hasText(state, below);
  return {
    changes: [
      { from: line.from, insert: above },
      { from, to },
      ...(item ? belongingsAt(state, item, () => columnOf(state, from)) : []),
      ...(item ? countedWithout(state, item) : []),
      { from: last.to, insert: isAbove ? `\n${margin.trimEnd()}` : '' },
    ],
    selection: { anchor: from + above.length },
    scrollIntoView: true,
  };
}

/** Puts an empty line of the same kind above one whose words the cursor stands before. */
export function lineAbove(
  state: EditorState,
  { line, markers, containers }: MarkedPlace,
): TransactionSpec {
  const inner = markers.findLast(({ block }) => !isHeading(block));
  const marks = line.text.slice(0, (inner?.to ?? line.from) - line.from).replace(/\[x\]/i, '[ ]');
  const item = inner && isItem(inner.block) ? inner.block : null;
  const number = item ? numberOf(state, item) : 0;
  // Below a text a list cannot begin with an empty item.
  const isFirst = item !== null && containers.length === 1 && !neighbourOf(item, 'prevSibling');
  const gap = isFirst && hasText(state, line.number - 1) ? '\n' : '';
  return {
    changes: [
      { from: line.from, insert: `${gap}${marks}\n` },
      ...(item ? countedAnew(state, item, number - 1, numberAfter(state, item) - 1) : []),
    ],
    scrollIntoView: true,
  };
}

/** The item that an empty line ends, where nothing was written behind a line break or a paragraph. */
function endedItem(state: EditorState, { number, text, to }: Line): SyntaxNode | undefined {
  if (number === 1 || text.trim() !== '') return undefined;
  const above = state.doc.line(number - 1).text;
  const { containers } = whatStandsAt(state, textEndBefore(state, to));
  const isEnd = above.trim() === '' || above.endsWith('  ');
  return containers.findLast(
    (item) => isEnd && isItem(item) && textColumnOf(state, item) <= columnOf(state, to),
  );
}

/** The item whose first words a place is in, also in their further lines. */
function writtenItem(state: EditorState, position: number): SyntaxNode | null {
  const { line, containers, isLiteral } = whatStandsAt(state, position);
  const ended = endedItem(state, line);
  if (ended) return ended;
  const item = containers.at(-1);
  if (!item || !isItem(item) || isLiteral) return null;
  const { markers } = whatStandsAt(state, markOf(item).from);
  const isInFirstWords = (markOf(item).nextSibling?.to ?? line.to) >= line.from;
  const isAlone = markers.filter(({ block }) => isItem(block)).length === 1;
  return isInFirstWords && isAlone ? item : null;
}

/** Ends an item within its words. What stands behind and below goes on in the next one. */
export function itemBelow(state: EditorState, position: number): TransactionSpec | null {
  const item = writtenItem(state, position);
  if (!item) return null;
  const { from: markFrom } = markOf(item);
  const next = numberAfter(state, item);
  const firstLine = state.doc.lineAt(markFrom);
  const margin = firstLine.text.slice(0, markFrom - firstLine.from);
  const marks = markerBelow(state, item, next);
  const insert = `${isLoose(state, item) ? `\n${margin.trimEnd()}` : ''}\n${margin}${marks}`;
  const from = textEndBefore(state, position);
  const textColumn = columnOf(state, markFrom) + marks.replace(/\[ \]\s*$/, '').length;
  const belongings = belongingsAt(state, item, (now) => Math.max(now, textColumn));
  return {
    changes: [
      { from, to: withBlanks(state, { from, to: position }).to, insert },
      ...belongings.filter((below) => below.from > position),
      ...countedAnew(state, neighbourOf(item, 'nextSibling'), numberOf(state, item), next),
    ],
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}

/** Goes on in the same quote or item, and apart from the text below a heading. */
export function lineBelow(state: EditorState, position: number): TransactionSpec | null {
  const { line, markers, containers, isLiteral } = whatStandsAt(state, position);
  const isInHeading = markers.some(({ block }) => isHeading(block)) && position < line.to;
  const isBeforeBreak = position < line.to && wordsEndAt(state, position) === position;
  if (isLiteral || (containers.length === 0 && !isInHeading && !isBeforeBreak)) return null;
  const { from, to } = withBlanks(state, { from: position, to: position });
  const margin = marginAt(state, position);
  const gap = isInHeading && hasText(state, line.number + 1) ? `\n${margin.trimEnd()}` : '';
  const insert = `\n${margin}`;
  return {
    changes: [
      { from, to, insert },
      { from: line.to, insert: gap },
    ],
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}
