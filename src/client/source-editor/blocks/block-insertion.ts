import type { EditorState } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import type { Insertion } from '../insertion/late-insertion.js';
import { columnOf, markOf, textColumnOf } from '../items/list-items.js';
import { isItem, whatStandsAt } from '../text-structure.js';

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

/** A block with lines of its own, whatever stands beside its place, and in the list where it is put. */
export function blockInsertion(
  state: EditorState,
  { from, to }: TextRange,
  { text, cursorOffset }: Insertion,
): Insertion {
  const { doc } = state;
  const { wordsFrom } = whatStandsAt(state, from);
  const margin = marginAt(state, from);
  const gap = `\n${margin.trimEnd()}\n${margin}`;
  const before = wordsFrom < from ? gap : '';
  const last = doc.lineAt(to);
  const hasTextBehind = doc.sliceString(to, last.to).trim() !== '';
  const hasTextBelow = last.to < doc.length && /[^\s>]/.test(doc.lineAt(last.to + 1).text);
  const after = hasTextBehind ? gap : hasTextBelow ? `\n${margin.trimEnd()}` : '';
  const withMargin = (part: string) => part.replaceAll('\n', `\n${margin}`);
  // What ends its last line does so only where no other one follows.
  const hasLineBelow = after !== '' || last.to < doc.length;
  return {
    text: before + withMargin(hasLineBelow ? text.replace(/\n$/, '') : text) + after,
    cursorOffset: before.length + withMargin(text.slice(0, cursorOffset)).length,
  };
}
