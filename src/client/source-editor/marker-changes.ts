import type { EditorState, TransactionSpec } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import {
  belongingsAt,
  columnOf,
  countedAnew,
  countedWithout,
  markerBelow,
  markOf,
  neighbourOf,
  numberAfter,
  numberOf,
  textColumnOf,
} from './list-items.js';
import { isItem, type Marker, type Place, whatStandsAt } from './text-structure.js';

export interface MarkedPlace extends Place {
  /** The innermost one of the line. */
  readonly marker: Marker;
  readonly isEmpty: boolean;
  /** Whether the marker is one of an item within another one. */
  readonly isNested: boolean;
}

/** What stands at a lone cursor in a line with a marker; null elsewhere, and where nothing may change. */
export function markedPlace(
  state: EditorState,
  position = state.selection.main.head,
): MarkedPlace | null {
  const { ranges, main } = state.selection;
  if (state.readOnly || ranges.length > 1 || !main.empty) return null;
  const place = whatStandsAt(state, position);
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
  return line >= 1 && line <= doc.lines && /[^\s>]/.test(doc.line(line).text);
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
  const isBelow = isFirstOfLine && (isNested || whole.from < line.from);
  const above = isBelow && hasText(state, line.number - 1) ? `${margin.trimEnd()}\n` : '';
  const isAbove = whole.to > last.to && hasText(state, last.number + 1);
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
  const inner = markers.findLast(({ block }) => !block.name.includes('Heading'));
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

/** Whether empty lines stand between the items of a list. */
function isLoose({ doc }: EditorState, { parent }: SyntaxNode): boolean {
  const [one, other] = parent?.getChildren('ListItem') ?? [];
  return !!one && !!other && doc.lineAt(other.from).number > doc.lineAt(one.to).number + 1;
}

/** Ends an item within its words. What stands behind and below goes on in the next one. */
export function itemBelow(
  state: EditorState,
  { line, markers }: MarkedPlace,
  position: number,
): TransactionSpec | null {
  const [marker, ...others] = markers
    .filter(({ block }) => !block.name.includes('Heading'))
    .reverse();
  if (!marker || !isItem(marker.block) || others.some(({ block }) => isItem(block))) return null;
  const { block: item, from: markerFrom } = marker;
  const next = numberAfter(state, item);
  const margin = line.text.slice(0, markerFrom - line.from);
  const marks = markerBelow(state, item, next);
  const insert = `${isLoose(state, item) ? `\n${margin.trimEnd()}` : ''}\n${margin}${marks}`;
  const from = line.from + line.text.slice(0, position - line.from).trimEnd().length;
  const textColumn = columnOf(state, markerFrom) + marks.replace(/\[ \]\s*$/, '').length;
  return {
    changes: [
      { from, to: position, insert },
      ...belongingsAt(state, item, (now) => Math.max(now, textColumn)),
      ...countedAnew(state, neighbourOf(item, 'nextSibling'), numberOf(state, item), next),
    ],
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
}

/** Brings the words of the next line to the end of one, and what belongs to them along. */
export function joinedWords(
  state: EditorState,
  { line, containers }: Place,
): TransactionSpec | null {
  const next = line.to < state.doc.length ? markedPlace(state, line.to + 1) : null;
  if (!next) return null;
  const { block, from } = next.marker;
  const around = containers.findLast(isItem);
  const textColumn = around ? textColumnOf(state, around) : columnOf(state, from);
  const nesting = around ? columnOf(state, markOf(around).from) - columnOf(state, from) : 0;
  return {
    changes: [
      { from: line.to, to: next.wordsFrom },
      ...(isItem(block)
        ? [
            ...belongingsAt(state, block, (now) => Math.max(textColumn, now + nesting)),
            ...countedWithout(state, block),
          ]
        : []),
    ],
    scrollIntoView: true,
  };
}
