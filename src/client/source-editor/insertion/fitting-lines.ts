import type { EditorState, Line } from '@codemirror/state';
import { placeOn } from '../items/held-lines.js';
import { textLineBeside } from '../line-moves.js';
import { marginAt } from '../margins.js';
import { isHeading, isItem, type Place, whatStandsAt } from '../text-structure.js';

const ITEM_INDENT = /^[ \t]+(?=(?:[-*+]|\d+[.)])\s)/;

const HEADING_MARK = /^[ \t]*#{1,6}[ \t]+/;

const FENCED = /^\s*(`{3,}|~{3,}).*\n([^]*?)\n?\1\s*$/;

/** What lines begin with at a place: the marks of a quote, the blanks of an item, those of code. */
function beginningAt(state: EditorState, position: number, place: Place): string {
  const { line, wordsFrom, containers, isLiteral } = place;
  const before = state.sliceDoc(line.from, position);
  if (before === '' && !isLiteral) {
    const quote = /^(?:[ \t]*>)+/.exec(line.text)?.[0];
    if (quote) return `${quote} `;
    // What comes to stand between an item and its belongings is one of them.
    const isWithin = containers.some((node) => isItem(node) && node.from < line.from);
    if (isWithin && line.text === '') return marginAt(state, position);
    return isWithin ? state.sliceDoc(line.from, wordsFrom).replace(/\S.*/, '') : '';
  }
  if (before !== '' && (isLiteral || before.trim() === '')) {
    return state.sliceDoc(line.from, Math.min(position, wordsFrom));
  }
  return marginAt(state, position);
}

function isBelowItem(state: EditorState, { number }: Line): boolean {
  const above = textLineBeside(state, { start: number, end: number }, 'above');
  return above !== null && placeOn(state, above).containers.some(isItem);
}

/** Pasted lines as they fit between those around them. */
export function fittingLines(state: EditorState, position: number, text: string): string {
  const place = whatStandsAt(state, position);
  const { line, containers, around, isLiteral } = place;
  const before = state.sliceDoc(line.from, position);
  if (around.some(({ name }) => name === 'Frontmatter')) {
    if (!/:|^\s*-\s/.test(before)) return text;
    const value = text.trimEnd().replace(/\s*\n\s*/g, ' ');
    return /\s$/.test(before) ? value.trimStart() : value;
  }
  // A heading has its mark.
  const isHeadingBegun = place.markers.some(({ block }) => isHeading(block));
  if (isHeadingBegun && position === place.wordsFrom && HEADING_MARK.test(text)) {
    return fittingLines(state, position, text.replace(HEADING_MARK, ''));
  }
  const indent = ITEM_INDENT.exec(text)?.[0];
  const isAlone = containers.length === 0 && before.trim() === '' && !isBelowItem(state, line);
  // Without another list above, one that stands further in would be code.
  if (indent && isAlone) {
    return text.replaceAll(`\n${indent}`, '\n').slice(indent.length);
  }

  // Code comes with its fences, and here are some.
  const code = isLiteral && FENCED.exec(text)?.[2];
  if (code) return fittingLines(state, position, code);

  const beginning = beginningAt(state, position, place);
  const mark = beginning.trimEnd() || beginning;
  const [first = '', ...others] = text.split('\n');
  const lines = before === '' ? [first, ...others] : others;
  if (lines.every((each) => each.trim() === '' || each.startsWith(mark))) {
    const isTwice = before !== '' && mark !== '' && first.startsWith(mark);
    return isTwice ? text.slice(beginning.length) : text;
  }
  const fitting = lines.map((each, index) => {
    const isLast = index === lines.length - 1;
    if (each !== '') return beginning + each;
    return isLast ? '' : beginning.trimEnd();
  });
  return (before === '' ? fitting : [first, ...fitting]).join('\n');
}
