import { type Extension, Prec } from '@codemirror/state';
import { type Command, keymap } from '@codemirror/view';
import { isProse } from './prose.js';

const EMPTY_ITEM = /^(?:[-*+]|\d+[.)])\s+(?:\[[ x]\]\s*)?$/i;

/**
 * Ends a list on its last, empty item. Text right below an item would belong to it, though it stands at
 * the margin, so an empty line keeps them apart.
 */
const endList: Command = (view) => {
  const { state } = view;
  const { ranges, main } = state.selection;
  const { from, to, text, number } = state.doc.lineAt(main.head);
  if (state.readOnly || ranges.length > 1 || !main.empty || !EMPTY_ITEM.test(text)) return false;
  const isBelowText = number > 1 && state.doc.line(number - 1).text.trim() !== '';
  if (!isBelowText || !isProse(state, main.head)) return false;
  view.dispatch({
    changes: { from, to, insert: '\n' },
    selection: { anchor: from + 1 },
    scrollIntoView: true,
    userEvent: 'input',
  });
  return true;
};

/** Stands before the keys of Markdown, which only take the marker away. */
export const listsEndApart: Extension = Prec.highest(keymap.of([{ key: 'Enter', run: endList }]));
