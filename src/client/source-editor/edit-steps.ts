import {
  Annotation,
  type ChangeDesc,
  type EditorState,
  type TransactionSpec,
} from '@codemirror/state';

/** Whole blocks move: their lines change, also those that stand behind a preview, and none is lost. */
export const movesBlocks = Annotation.define<true>();

/** What a step does to the text that the steps before it left, and how the text came to be that. */
export type EditStep = (
  state: EditorState,
  done: ChangeDesc,
) => Pick<TransactionSpec, 'changes' | 'selection'>;

/** Several changes, each read from the text that the one before left, as one that is undone at once. */
export function inSteps(start: EditorState, steps: readonly EditStep[]) {
  let state = start;
  let changes = start.changes();
  for (const step of steps) {
    const changed = state.update({ ...step(state, changes), filter: false });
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
