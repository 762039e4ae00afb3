import type { EditorState } from '@codemirror/state';
import type { TextRange } from '../../../types/source-lines.js';
import { movesBlocks } from '../edit-steps.js';
import type { Insertion } from '../late-insertion.js';
import { marginAt } from '../margins.js';
import { isGap, whatStandsAt } from '../text-structure.js';
import { gapsOfNew, neighboursOf } from './neighbours.js';

/** A block with lines of its own, whatever stands beside its place, and in the list where it is put. */
export function blockInsertion(
  state: EditorState,
  { from, to }: TextRange,
  { text, cursorOffset }: Insertion,
): Insertion {
  const { doc } = state;
  const { wordsFrom } = whatStandsAt(state, from);
  const margin = marginAt(state, from);
  const gap = `\n${margin.trimEnd()}\n${margin}`;
  const before = wordsFrom < from ? gap : '';
  const last = doc.lineAt(to);
  const hasTextBehind = doc.sliceString(to, last.to).trim() !== '';
  const hasTextBelow = last.to < doc.length && !isGap(doc.lineAt(last.to + 1).text);
  // What ends its last line does so only where no other one follows.
  const own = hasTextBehind || last.to < doc.length ? text.replace(/\n$/, '') : text;
  // Among empty lines only that of the cursor has blanks.
  const [start = '', end = ''] = [own.slice(0, cursorOffset), own.slice(cursorOffset)].map((part) =>
    part.replaceAll(/\n(?!\n)/g, `\n${margin}`).replaceAll(/\n(?=\n)/g, `\n${margin.trimEnd()}`),
  );
  // A gap that nothing needs would part the items of a list.
  const isWithin = before === '' && margin !== '';
  const needsGap = () =>
    gapsOfNew(neighboursOf(state, last.number), `${margin}${start}${end}`.split('\n'))[1];
  const isApart = hasTextBelow && (!isWithin || needsGap());
  const after = hasTextBehind ? gap : isApart ? `\n${margin.trimEnd()}` : '';
  return { text: before + start + end + after, cursorOffset: before.length + start.length };
}

/** Puts a block with lines of its own at a place, and the cursor behind it. */
export function insertedBlock(state: EditorState, from: number, text: string) {
  const place = { from, to: from };
  const block = blockInsertion(state, place, { text, cursorOffset: text.length });
  return {
    changes: { from, insert: block.text },
    selection: { anchor: from + block.cursorOffset },
    scrollIntoView: true,
    annotations: movesBlocks.of(true),
  };
}
