import { type Extension, type Range, StateEffect, type Text } from '@codemirror/state';
import { Decoration, type DecorationSet } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { decorate, replacedBy } from './replaced-marks.js';

export const remoteMergeHighlightEffect = StateEffect.define<TextRange | null>();

const remoteMergeLine = Decoration.line({ class: 'cm-remote-merge-highlight' });

/** Lights the lines of a range; a range that ends with a line break lights the line behind it too. */
export function buildRemoteMergeHighlightDecorations(
  doc: Text,
  range: TextRange | null,
): DecorationSet {
  if (!range) return Decoration.none;
  const from = Math.max(0, Math.min(range.from, doc.length));
  const to = Math.max(from, Math.min(range.to, doc.length));
  const lines: Range<Decoration>[] = [];
  for (let line = doc.lineAt(from); ; line = doc.line(line.number + 1)) {
    lines.push(remoteMergeLine.range(line.from));
    if (line.to >= to) return Decoration.set(lines);
  }
}

export const mergeLight: Extension = replacedBy(
  remoteMergeHighlightEffect,
  buildRemoteMergeHighlightDecorations,
  decorate,
);
