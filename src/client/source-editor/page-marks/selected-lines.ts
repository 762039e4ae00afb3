import { type Extension, RangeSet, StateEffect, type Text } from '@codemirror/state';
import { gutterLineClass, GutterMarker } from '@codemirror/view';
import { replacedBy } from './replaced-marks.js';

export const selectedLinesEffect = StateEffect.define<readonly number[]>();

const selectedLineMarker = new (class extends GutterMarker {
  override readonly elementClass = 'cm-source-line-selected';
})();

export function buildSelectedLineGutterClasses(
  doc: Text,
  lines: readonly number[],
): RangeSet<GutterMarker> {
  const inText = [...new Set(lines)].filter(
    (line) => Number.isInteger(line) && line >= 1 && line <= doc.lines,
  );
  return RangeSet.of(
    inText.map((line) => selectedLineMarker.range(doc.line(line).from)),
    true,
  );
}

export const selectedLines: Extension = replacedBy(
  selectedLinesEffect,
  buildSelectedLineGutterClasses,
  (field) => gutterLineClass.from(field),
);
