import { type Extension, StateEffect, type Text } from '@codemirror/state';
import { Decoration, type DecorationSet } from '@codemirror/view';
import type { TextRange } from '../../../types/source-lines.js';
import { decorate, replacedBy } from './replaced-marks.js';

export interface DocumentSearchHighlight {
  readonly matches: readonly TextRange[];
  /** -1 for none. */
  readonly activeIndex: number;
}

export const documentSearchEffect = StateEffect.define<DocumentSearchHighlight>();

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

export const searchMarks: Extension = replacedBy(
  documentSearchEffect,
  buildDocumentSearchDecorations,
  decorate,
);
