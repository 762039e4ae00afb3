import {
  type Extension,
  RangeSet,
  type RangeValue,
  StateEffect,
  type StateEffectType,
  StateField,
  type Text,
} from '@codemirror/state';
import { type DecorationSet, EditorView, gutterLineClass, GutterMarker } from '@codemirror/view';
import type { TextRange } from '../../types/source-lines.js';
import {
  buildDocumentSearchDecorations,
  buildRemoteMergeHighlightDecorations,
  type DocumentSearchHighlight,
} from './editing-aids.js';
import { livePreviewEnterEffect, livePreviewExitEffect } from './live-context.js';

export const selectedLinesEffect = StateEffect.define<readonly number[]>();
export const documentSearchEffect = StateEffect.define<DocumentSearchHighlight>();
export const remoteMergeHighlightEffect = StateEffect.define<TextRange | null>();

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

/** Marks that an effect replaces as a whole, and that follow their text until then. */
function replacedBy<Value, Mark extends RangeValue>(
  effectType: StateEffectType<Value>,
  build: (doc: Text, value: Value) => RangeSet<Mark>,
  show: (field: StateField<RangeSet<Mark>>) => Extension,
): Extension {
  return StateField.define<RangeSet<Mark>>({
    create: () => RangeSet.empty,
    update(marks, { effects, newDoc, changes }) {
      const effect = effects.find((candidate) => candidate.is(effectType));
      return effect ? build(newDoc, effect.value) : marks.map(changes);
    },
    provide: show,
  });
}

const decorate = (field: StateField<DecorationSet>) => EditorView.decorations.from(field);

/** The marks that the page asks for, in every mode. */
export const pageMarks: Extension = [
  replacedBy(selectedLinesEffect, buildSelectedLineGutterClasses, (field) =>
    gutterLineClass.from(field),
  ),
  replacedBy(documentSearchEffect, buildDocumentSearchDecorations, decorate),
  replacedBy(remoteMergeHighlightEffect, buildRemoteMergeHighlightDecorations, decorate),
];

/** Whether the cursor line hides its Markdown as all other lines do, after a step of the editor. */
export function nextLiveEditingSuppression(
  isSuppressed: boolean,
  {
    docChanged = false,
    enterEditing = false,
    exitEditing = false,
  }: {
    readonly docChanged?: boolean;
    readonly enterEditing?: boolean;
    readonly exitEditing?: boolean;
  },
): boolean {
  return exitEditing || (isSuppressed && !enterEditing && !docChanged);
}

/** While it is on, Live mode treats no line as the one that is being edited. */
export const liveEditingSuppression = StateField.define<boolean>({
  create: () => false,
  update: (isSuppressed, { docChanged, effects }) =>
    nextLiveEditingSuppression(isSuppressed, {
      docChanged,
      enterEditing: effects.some((effect) => effect.is(livePreviewEnterEffect)),
      exitEditing: effects.some((effect) => effect.is(livePreviewExitEffect)),
    }),
});
