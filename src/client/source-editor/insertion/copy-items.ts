import type { StateCommand } from '@codemirror/state';
import { heldItems } from '../items/held-lines.js';
import { markOf } from '../items/list-items.js';
import { whatStandsAt } from '../text-structure.js';
import { textAtMargin } from './copied-text.js';
import { pastedItems } from './pasted-items.js';

/** Puts a copy of the selected items below them; the cursor stays, or goes on in the copy. */
export function copyItems({ isCursorBelow }: { readonly isCursorBelow: boolean }): StateCommand {
  return ({ state, dispatch }) => {
    const { anchor, head } = state.selection.main;
    const items = heldItems(state);
    const [first, last] = [items[0], items.at(-1)];
    if (!first || !last || whatStandsAt(state, head).isLiteral) return false;
    const { to: from } = state.doc.lineAt(markOf(last).from);
    const insert = textAtMargin(state, { from: markOf(first).from, to: last.to });
    const copy = pastedItems(state, { from, to: from, insert });
    if (!copy) return false;
    const distance = isCursorBelow ? copy.selection.anchor - last.to : 0;
    const selection = { anchor: anchor + distance, head: head + distance };
    dispatch(state.update({ ...copy, selection, userEvent: 'input.copyline' }));
    return true;
  };
}
