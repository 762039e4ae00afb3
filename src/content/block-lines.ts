import type { StateBlock } from 'markdown-it';

const TAG_START = /[^\S\n]*</y;

function textStart(state: StateBlock, line: number): number {
  return (state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0);
}

/** A line's text without its indentation. */
export function lineText(state: StateBlock, line: number): string {
  return state.src.slice(textStart(state, line), state.eMarks[line]);
}

/** Whether a line can begin with a tag. Rules ask it of every line, so it reads no further. */
export function mayBeginWithTag(state: StateBlock, line: number): boolean {
  TAG_START.lastIndex = textStart(state, line);
  return TAG_START.test(state.src);
}
