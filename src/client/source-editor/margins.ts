import type { EditorState } from '@codemirror/state';
import { columnOf, markOf, textColumnOf } from './items/list-items.js';
import { isItem, whatStandsAt } from './text-structure.js';

/** The marks of the quotes that a line stands in, without the blanks behind them. */
export const quoteMarksOf = (text: string): string => /^(?:[ \t]*>)*/.exec(text)?.[0] ?? '';

/** The marks of the quotes that a line stands in, and the blanks before its words. */
export const marginOf = (text = ''): string => /^[\s>]*/.exec(text)?.[0] ?? '';

/** What a further line begins with to stand in the same quotes and items. */
export function marginAt(state: EditorState, position: number): string {
  let margin = '';
  for (const container of whatStandsAt(state, position).containers) {
    margin = isItem(container)
      ? margin.padEnd(textColumnOf(state, container))
      : `${margin.padEnd(columnOf(state, markOf(container).from))}> `;
  }
  return margin;
}
