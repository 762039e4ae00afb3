import type { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import type { SourceLineRange } from '../../../types/source-lines.js';
import { isBlankLine, linesOf } from '../line-moves.js';
import { isItem, type Place, whatStandsAt } from '../text-structure.js';
import { itemsFrom, markOf } from './list-items.js';

/** What stands on a line, counted from 1. */
export const placeOn = (state: EditorState, line: number): Place =>
  whatStandsAt(state, state.doc.line(line).from);

/** The lines with something selected, or the cursor's; null when they say nothing. */
export function heldLines(state: EditorState): SourceLineRange | null {
  const { main } = state.selection;
  let { start, end } = linesOf(state, main);
  if (start < end && state.doc.line(end).from === main.to) end -= 1;
  while (start < end && isBlankLine(state, start)) start += 1;
  while (start < end && isBlankLine(state, end)) end -= 1;
  return isBlankLine(state, start) ? null : { start, end };
}

/** The items of the innermost list that all held lines belong to. */
export function heldItems(state: EditorState): readonly SyntaxNode[] {
  const held = heldLines(state);
  if (!held) return [];
  const lineOf = (item: SyntaxNode) => state.doc.lineAt(markOf(item).from).number;
  // Of several that begin in one line, only the outer one can move.
  const itemsOn = (line: number) =>
    placeOn(state, line)
      .containers.filter(isItem)
      .filter(
        (item, index, items) => items.findIndex((each) => lineOf(each) === lineOf(item)) === index,
      )
      .reverse();
  const last = itemsOn(held.end);
  for (const first of itemsOn(held.start)) {
    const other = last.find(({ parent }) => parent?.from === first.parent?.from);
    if (other) return [...itemsFrom(first)].filter(({ from }) => from <= other.from);
  }
  return [];
}
