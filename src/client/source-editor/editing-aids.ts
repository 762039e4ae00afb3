import type { ChangeSet, Range, Text } from '@codemirror/state';
import { Decoration, type DecorationSet, type EditorView } from '@codemirror/view';
import type { TextRange } from '../../types/source-lines.js';
import { closestElement } from './closest-element.js';

/** A stretch of a text and what takes its place. */
export interface TextReplacement extends TextRange {
  readonly insert: string;
}

export function replacementsOf(changes: ChangeSet): readonly TextReplacement[] {
  const replacements: TextReplacement[] = [];
  changes.iterChanges((from, to, _fromB, _toB, inserted) => {
    replacements.push({ from, to, insert: inserted.toString() });
  });
  return replacements;
}

/** The one stretch in which two texts differ, so that a cursor outside of it stays where it is. */
export function minimalDocumentChange(currentValue: string, nextValue: string): TextReplacement {
  const shorter = Math.min(currentValue.length, nextValue.length);
  let from = 0;
  while (from < shorter && currentValue.charCodeAt(from) === nextValue.charCodeAt(from)) from += 1;
  let [to, nextTo] = [currentValue.length, nextValue.length];
  while (
    to > from &&
    nextTo > from &&
    currentValue.charCodeAt(to - 1) === nextValue.charCodeAt(nextTo - 1)
  ) {
    to -= 1;
    nextTo -= 1;
  }
  return { from, to, insert: nextValue.slice(from, nextTo) };
}

export interface DocumentSearchHighlight {
  readonly matches: readonly TextRange[];
  /** -1 for none. */
  readonly activeIndex: number;
}

const searchMatch = Decoration.mark({ class: 'cm-document-search-match' });
const activeSearchMatch = Decoration.mark({ class: 'cm-document-search-match is-active' });

export function buildDocumentSearchDecorations(
  doc: Text,
  { matches = [], activeIndex = -1 }: Partial<DocumentSearchHighlight>,
): DecorationSet {
  const marks = matches.flatMap(({ from, to }, index) => {
    const isInText =
      Number.isInteger(from) && Number.isInteger(to) && from >= 0 && from < to && to <= doc.length;
    return isInText
      ? [(index === activeIndex ? activeSearchMatch : searchMatch).range(from, to)]
      : [];
  });
  return Decoration.set(marks, true);
}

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

/** The line beside which the gutter was pressed; null for a press elsewhere. */
export function lineNumberFromGutterEvent(event: MouseEvent, view: EditorView): number | null {
  if (!closestElement(event.target, '.cm-gutters')) return null;
  const number = closestElement(event.target, '.cm-lineNumbers .cm-gutterElement')?.textContent;
  if (number && /^\d+$/.test(number.trim())) return Number(number);
  const x = view.contentDOM.getBoundingClientRect().left + 4;
  const position = view.posAtCoords({ x, y: event.clientY });
  return position === null ? null : view.state.doc.lineAt(position).number;
}
