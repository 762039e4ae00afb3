import {
  Annotation,
  type ChangeSpec,
  type EditorState,
  type TransactionSpec,
} from '@codemirror/state';

/** Whole blocks move: their lines change, also those that stand behind a preview, and none is lost. */
export const movesBlocks = Annotation.define<true>();

/** Where a place of the first text stands after the steps so far. */
export type MapPosition = (position: number) => number;

/** What a step changes in the text that the steps before it left. */
export type EditStep = (state: EditorState, now: MapPosition) => ChangeSpec;

/** Several changes, each read from the text that the one before left, as one that is undone at once. */
export function inSteps(start: EditorState, steps: readonly EditStep[]): TransactionSpec {
  let state = start;
  let changes = start.changes();
  for (const step of steps) {
    const done = changes;
    const changed = state.update({
      changes: step(state, (position) => done.mapPos(position, 1)),
      filter: false,
    });
    changes = changes.compose(changed.changes);
    ({ state } = changed);
  }
  return {
    changes,
    selection: state.selection,
    scrollIntoView: true,
    annotations: movesBlocks.of(true),
  };
}
