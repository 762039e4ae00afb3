// Hebrew, and Arabic with its relatives, run from the right.
import type { Line, Text } from '@codemirror/state';
import type { Tree } from '@lezer/common';
import { isQuote, withParents } from '../text-structure.js';

export const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufefc]/;
/** The one in the box of a done task is none. */
const FIRST_LETTER = /^(?:[xX]\]|\P{L})*(\p{L})/u;

export function beginsFromRight(text: string): boolean {
  return RIGHT_TO_LEFT.test(FIRST_LETTER.exec(text)?.[1] ?? '');
}

/** A paragraph or list has all of its lines on the side where it begins, as on the page. */
export function runsFromRight(doc: Text, tree: Tree, { from, text }: Line): boolean {
  const around = [...withParents(tree.resolveInner(from + text.search(/\S/), 1))];
  const block = around.findLast((node) => node.parent && !isQuote(node));
  return beginsFromRight(doc.lineAt(block?.from ?? from).text);
}
