import type { EditorState } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import { treeAround } from '../text-structure.js';

/** Words between two marks: bold, code, a link. */
export interface MarkedWords extends TextRange {
  readonly wordsFrom: number;
  readonly wordsTo: number;
  readonly isLink: boolean;
  /** Whether the marks are hidden where no cursor is. */
  readonly isHiding: boolean;
}

const HIDING = new Set(['StrongEmphasis', 'InlineCode', 'Link', 'Image']);
const KINDS = new Set([...HIDING, 'Emphasis', 'Strikethrough']);

/** The marked words that a place touches, from the inside out. */
export function markedWordsAt(state: EditorState, position: number): readonly MarkedWords[] {
  const found: MarkedWords[] = [];
  treeAround(state, state.doc.lineAt(position)).iterate({
    from: position,
    to: position,
    enter({ name, from, to, node }) {
      if (!KINDS.has(name)) return;
      const [opening, closing] = node.getChildren(node.firstChild?.name ?? '');
      const isLink = name === 'Link' || name === 'Image';
      // Words in brackets are a link only with an address behind them.
      if (!opening || !closing || (isLink && closing.to === to)) return;
      const [wordsFrom, wordsTo] = [opening.to, closing.from];
      found.unshift({ from, wordsFrom, wordsTo, to, isLink, isHiding: HIDING.has(name) });
    },
  });
  return found;
}

export function marksOf(
  state: EditorState,
  { from, wordsFrom, wordsTo, to }: MarkedWords,
): { readonly opening: string; readonly closing: string } {
  return { opening: state.sliceDoc(from, wordsFrom), closing: state.sliceDoc(wordsTo, to) };
}

export function haveSameMarks(state: EditorState, one: MarkedWords, other: MarkedWords): boolean {
  const [marks, others] = [marksOf(state, one), marksOf(state, other)];
  return marks.opening === others.opening && marks.closing === others.closing;
}
