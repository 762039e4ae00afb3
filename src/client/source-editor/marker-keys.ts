import { type Extension, Prec, type StateCommand } from '@codemirror/state';
import { keymap } from '@codemirror/view';
import { marginAt } from './block-insertion.js';
import { afterParsing, continueMarkup } from './markdown-syntax.js';
import { itemBelow, joinedWords, lineAbove, markedPlace, withoutMarker } from './marker-changes.js';
import { moveItem } from './move-item.js';
import { whatStandsAt } from './text-structure.js';

const moveOut = moveItem('outdent');

/**
 * Enter goes on with the next item, ends a list or a quote on its empty line, and before the words of a
 * line makes room above.
 */
export const enterAtMarker: StateCommand = (target) => {
  const { state, dispatch } = target;
  const { head } = state.selection.main;
  const place = markedPlace(state);
  if (!place || head < place.wordsFrom) return false;
  const { isEmpty, isNested, marker } = place;
  if (isEmpty && isNested) return moveOut(target);
  if (isEmpty && marker.block.name.includes('Heading')) return false;
  const atWords = isEmpty ? withoutMarker : lineAbove;
  const change = head > place.wordsFrom ? itemBelow(state, place, head) : atWords(state, place);
  if (change) dispatch(state.update(change, { userEvent: 'input' }));
  return change !== null;
};

/** Shift+Enter goes on in the same block, and is published as a line break. */
export const lineWithin: StateCommand = (target) => {
  const { state, dispatch } = target;
  const { ranges, main } = state.selection;
  if (state.readOnly || ranges.length > 1) return false;
  const { line, markers, wordsFrom, isLiteral } = whatStandsAt(state, main.from);
  const isHeading = markers.some(({ block }) => block.name.includes('Heading'));
  if (isLiteral || isHeading) return enterAtMarker(target) || continueMarkup(target);
  const before = state.sliceDoc(wordsFrom, main.from).trimEnd();
  const behind = state.sliceDoc(main.to, state.doc.lineAt(main.to).to);
  const from = Math.min(main.from, wordsFrom + before.length);
  const insert = `${before && '  '}\n${marginAt(state, line.from)}`;
  const change = {
    changes: { from, to: main.to + behind.search(/\S|$/), insert },
    selection: { anchor: from + insert.length },
    scrollIntoView: true,
  };
  dispatch(state.update(change, { userEvent: 'input' }));
  return true;
};

/** Backspace before the words of a line takes its marker away. */
export const backspaceAtMarker: StateCommand = (target) => {
  const { state, dispatch } = target;
  const place = markedPlace(state);
  if (place?.wordsFrom !== state.selection.main.head) return false;
  if (place.isEmpty && place.isNested) return moveOut(target);
  dispatch(state.update(withoutMarker(state, place), { userEvent: 'delete.backward' }));
  return true;
};

/** Delete at the end of a line brings up the words of the next one, and not its marker. */
export const deleteBeforeMarker: StateCommand = ({ state, dispatch }) => {
  const { head } = state.selection.main;
  const place = whatStandsAt(state, head);
  const { line, isLiteral } = place;
  if (head !== line.to || line.text.trim() === '' || isLiteral) return false;
  const change = joinedWords(state, place);
  if (change) dispatch(state.update(change, { userEvent: 'delete.forward' }));
  return change !== null;
};

/** Stands before the keys of the Markdown language, which know nothing of what is published. */
export const markersAreKept: Extension = Prec.highest(
  keymap.of([
    { key: 'Enter', run: afterParsing(enterAtMarker), shift: afterParsing(lineWithin) },
    { key: 'Backspace', run: afterParsing(backspaceAtMarker) },
    { key: 'Mod-Backspace', mac: 'Alt-Backspace', run: afterParsing(backspaceAtMarker) },
    { key: 'Delete', run: afterParsing(deleteBeforeMarker) },
    { key: 'Mod-Delete', mac: 'Alt-Delete', run: afterParsing(deleteBeforeMarker) },
  ]),
);
