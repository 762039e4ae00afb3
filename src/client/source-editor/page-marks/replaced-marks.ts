import {
  type Extension,
  RangeSet,
  type RangeValue,
  type StateEffectType,
  StateField,
  type Text,
} from '@codemirror/state';
import { type DecorationSet, EditorView } from '@codemirror/view';

/** Marks that an effect replaces as a whole, and that follow their text until then. */
export function replacedBy<Value, Mark extends RangeValue>(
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

export const decorate = (field: StateField<DecorationSet>) => EditorView.decorations.from(field);
