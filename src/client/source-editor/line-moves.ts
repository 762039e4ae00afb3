import type { EditorState } from '@codemirror/state';
import type { SourceLineRange, TextRange } from '../../types/source-lines.js';
import type { EditStep } from './edit-steps.js';
import { quoteMarksOf } from './margins.js';
import type { TextReplacement } from './text-changes.js';
import { isGap } from './text-structure.js';

export type Side = 'above' | 'below';

export function linesOf({ doc }: EditorState, { from, to }: TextRange): SourceLineRange {
  return { start: doc.lineAt(from).number, end: doc.lineAt(to).number };
}

/** Whether a line, counted from 1, is empty, but for the marks of a quote; and there is nothing around a text. */
export function isBlankLine({ doc }: EditorState, line: number): boolean {
  return line < 1 || line > doc.lines || isGap(doc.line(line).text);
}

/** Whole lines that go: between two gaps they take one of these along. */
export function withGap(state: EditorState, { from, to }: TextRange): TextRange {
  const { doc } = state;
  const [above, below] = [doc.lineAt(from).number - 1, doc.lineAt(to).number];
  const isBetween = isBlankLine(state, above) && isBlankLine(state, below);
  return { from, to: isBetween ? Math.min(doc.line(below).to + 1, doc.length) : to };
}

/** The next line with a text; null where there is none. */
export function textLineBeside(
  state: EditorState,
  { start, end }: SourceLineRange,
  side: Side,
): number | null {
  const step = side === 'above' ? -1 : 1;
  let line = (side === 'above' ? start : end) + step;
  while (line >= 1 && line <= state.doc.lines && isBlankLine(state, line)) line += step;
  return line >= 1 && line <= state.doc.lines ? line : null;
}

/** Takes lines past others; what stands between the two stays there. */
export function exchanged(held: SourceLineRange, passed: SourceLineRange): EditStep {
  return ({ doc, selection }) => {
    const [from, to] = [doc.line(held.start).from, doc.line(held.end).to];
    const text = doc.sliceString(from, to);
    const isUp = passed.start < held.start;
    const gap = isUp
      ? doc.sliceString(doc.line(passed.end).to, from)
      : doc.sliceString(to, doc.line(passed.start).from);
    const place = isUp ? doc.line(passed.start).from : doc.line(passed.end).to;
    const changes = isUp
      ? [
          { from: place, insert: text + gap },
          { from: from - gap.length, to },
        ]
      : [
          { from, to: to + gap.length },
          { from: place, insert: gap + text },
        ];
    const start = isUp ? place : place - text.length;
    // Empty lines may be selected beside those that move.
    const moved = (position: number) =>
      Math.max(start, Math.min(position - from + start, doc.length));
    const { anchor, head } = selection.main;
    return { changes, selection: { anchor: moved(anchor), head: moved(head) } };
  };
}

/** How many empty lines stand above a text; null leaves them as they are, "some" is one at least. */
export type Gap = 0 | 1 | 'some' | null;

function gapAbove(state: EditorState, place: number, gap: Gap): TextReplacement[] {
  const above = textLineBeside(state, { start: place, end: place }, 'above');
  const below = textLineBeside(state, { start: place - 1, end: place - 1 }, 'below');
  if (above === null || below === null || gap === null) return [];
  if (gap === 'some' && above < below - 1) return [];
  const { from, text } = state.doc.line(below);
  const margin = quoteMarksOf(text);
  return [{ from: state.doc.line(above).to, to: from - 1, insert: gap === 0 ? '' : `\n${margin}` }];
}

/** Lines change places, and come to stand as far from each other, and from those around, as they need. */
export function passing(
  held: SourceLineRange,
  passed: SourceLineRange,
  gaps: readonly [above: Gap, between: Gap, below: Gap],
): readonly EditStep[] {
  const [start, end] = [Math.min(held.start, passed.start), Math.max(held.end, passed.end)];
  const upper = passed.start < held.start ? held : passed;
  const lower = upper === held ? passed : held;
  const lines = [start, end - (lower.end - lower.start), end + 1];
  return [
    exchanged(held, passed),
    (state) => ({
      changes: gaps.flatMap((gap, index) => gapAbove(state, lines[index] ?? 0, gap)),
    }),
  ];
}
