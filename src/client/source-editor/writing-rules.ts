import { EditorState, type Extension } from '@codemirror/state';
import { blocksAreKept } from './blocks/kept-blocks.js';
import { textHasOwnLines } from './blocks/own-lines.js';
import { previewsAreSpared, tablesAreWalkedOver } from './hidden-text.js';
import { hiddenMarksAreNoPlaces } from './inline/hidden-marks.js';
import { starsStandBesideLetters } from './inline/marks-beside-letters.js';
import { marksStayWhole } from './inline/whole-marks.js';
import { draggedWordsStandApart } from './insertion/dragged-words.js';
import { pastesFit } from './insertion/pasted-lines.js';
import { belongingsStay } from './items/removed-lines.js';
import { keysHaveOwners } from './key-owner.js';
import { linesAreWords } from './markers/line-words.js';
import { typedMarkersReplace } from './markers/typed-markers.js';
import { selectedLinesAreWhole } from './markers/whole-lines.js';

/** Each is asked what a change or a selection shall be, and sees what those above have made of it. */
const inOrder: Readonly<Record<string, Extension>> = {
  pastesFit,
  draggedWordsStandApart,
  typedMarkersReplace,
  selectedLinesAreWhole,
  hiddenMarksAreNoPlaces,
  linesAreWords,
  blocksAreKept,
  marksStayWhole,
  starsStandBesideLetters,
  textHasOwnLines,
  previewsAreSpared,
  tablesAreWalkedOver,
  keysHaveOwners,
  belongingsStay,
};

let before = '';

/** `traceWriting = true` in the browser's console tells which rule has made what of a key. */
const traceOf = (name: string): Extension =>
  EditorState.transactionFilter.of((transaction) => {
    if (!('traceWriting' in globalThis)) return transaction;
    const { changes, newSelection } = transaction;
    const after = JSON.stringify({ changes, selection: newSelection.ranges });
    if (name === '' || after !== before) console.info(name || 'asked for', after);
    before = after;
    return transaction;
  });

/** The editor asks the last one first. */
export const writingRules: Extension = [
  traceOf(''),
  ...Object.entries(inOrder).flatMap(([name, rule]) => [rule, traceOf(name)]),
].toReversed();
