import { ensureSyntaxTree, language, syntaxTree } from '@codemirror/language';
import type { EditorState, Line, Text } from '@codemirror/state';
import type { SyntaxNode, Tree } from '@lezer/common';
import type { TextRange } from '../../types/source-lines.js';
import { PARSE_MS } from './markdown-syntax.js';

const LITERAL = new Set(['FencedCode', 'CodeBlock', 'Frontmatter', 'Tag']);

/** Makes a heading of the text above; with a blank behind it, a lone "-" begins an item. */
export const UNDERLINE = /^[\s>]*(?:=+\s*|--+\s*|-)$/;

/** What opens a line and is none of its words. */
export interface Marker extends TextRange {
  /** The quote, item or heading that it marks, with all that belongs to it. */
  readonly block: SyntaxNode;
}

/** What stands at a place of the text. Keys go by it, so that they write what is published. */
export interface Place {
  readonly line: Line;
  /** From the outside in, each with the blanks behind it and a task's box. */
  readonly markers: readonly Marker[];
  /** Behind all markers and blanks. */
  readonly wordsFrom: number;
  /** The quotes and items that the line belongs to, from the outside in. */
  readonly containers: readonly SyntaxNode[];
  /** All that the line belongs to, from the inside out. */
  readonly around: readonly SyntaxNode[];
  /** In code, frontmatter and the tags of components Markdown means nothing. */
  readonly isLiteral: boolean;
}

/** Whether a text is empty, but for the marks of a quote. */
export const isGap = (text = ''): boolean => /^[\s>]*$/.test(text);

/** How far beyond a place to read at first. */
const AHEAD = 2000;

export function treeUpTo(state: EditorState, position: number): Tree {
  return ensureSyntaxTree(state, position, PARSE_MS) ?? syntaxTree(state);
}

export function* withParents(start: SyntaxNode): Generator<SyntaxNode> {
  for (let node: SyntaxNode | null = start; node; node = node.parent) yield node;
}

export const isItem = ({ name }: SyntaxNode): boolean => name === 'ListItem';
export const isQuote = ({ name }: SyntaxNode): boolean => name === 'Blockquote';
export const isHeading = ({ name }: SyntaxNode): boolean => name.includes('Heading');
const isLiteral = ({ name }: SyntaxNode): boolean => LITERAL.has(name);

/** The tree up to where the block of a line ends, which only the next block tells. */
function grownTree(state: EditorState, { to }: Line): Tree {
  const { length } = state.doc;
  for (let ahead = AHEAD; ; ahead *= 4) {
    const end = Math.min(to + ahead, length);
    const tree = treeUpTo(state, end);
    const isRead = end === length || tree.length < end;
    if (isRead || tree.topNode.childAfter(to)?.nextSibling) return tree;
  }
}

/** What stands at the margin below a gap goes on with nothing above it, unless it is an item. */
const BLOCK_START = /^(?!(?:[-*+]|\d+[.)])\s)\S/;

/** A key asks many times for the block that it is pressed in. */
const blockTrees = new WeakMap<Text, { readonly from: number; readonly tree: Tree }>();

/** The tree of the block that a line belongs to, with nothing before and behind it. */
function treeOfBlock(state: EditorState, { number }: Line): Tree | undefined {
  const { doc } = state;
  const isBorder = (line: number) =>
    doc.line(line).text.trim() === '' &&
    (line === doc.lines || BLOCK_START.test(doc.line(line + 1).text));
  let [first, last] = [number, number];
  while (first > 1 && !isBorder(first - 1)) first -= 1;
  while (last < doc.lines && !isBorder(last + 1)) last += 1;
  const { from } = doc.line(first);
  const known = blockTrees.get(doc);
  if (known?.from === from) return known.tree;
  const before = from > 0 ? `${' '.repeat(from - 1)}\n` : '';
  const text = before + doc.sliceString(from, doc.line(last).to);
  const tree = state.facet(language)?.parser.parse(text);
  if (tree) blockTrees.set(doc, { from, tree });
  return tree;
}

export function treeAround(state: EditorState, line: Line): Tree {
  const tree = grownTree(state, line);
  const inside = [...withParents(tree.resolveInner(line.from + line.text.search(/\S|$/), 1))];
  // Read on after a change, a quote with blanks at the end of its empty lines falls apart.
  const isQuoted = /^\s*>/.test(line.text) && !inside.some(isLiteral);
  return ((isQuoted || inside.some(isQuote)) && treeOfBlock(state, line)) || tree;
}

/** The marks that a line begins with, of all kinds. */
function marksOf(tree: Tree, line: Line): SyntaxNode[] {
  const marks: SyntaxNode[] = [];
  let end = line.from;
  tree.iterate({
    from: line.from,
    to: line.to,
    enter({ name, from, to, node }) {
      const isMark = /^(?:Quote|List|Header)Mark$|^TaskMarker$/.test(name);
      if (!isMark || node.parent?.name.startsWith('Setext')) return;
      if (line.text.slice(end - line.from, from - line.from).trim() !== '') return;
      marks.push(node);
      end = to;
    },
  });
  return marks;
}

export function whatStandsAt(state: EditorState, position: number): Place {
  const line = state.doc.lineAt(position);
  const tree = treeAround(state, line);
  const wordsBehind = (start: number) => start + line.text.slice(start - line.from).search(/\S|$/);

  const marks = marksOf(tree, line);
  const wordsFrom = wordsBehind(marks.at(-1)?.to ?? line.from);
  const mark = marks.at(-1);
  const hasWordsInQuote = mark?.name === 'QuoteMark' && wordsFrom < line.to;
  const place = mark && !hasWordsInQuote ? mark.from : wordsFrom;
  // Behind the last line there is only what it belongs to, as code without an end.
  const around = [...withParents(tree.resolveInner(place, place < state.doc.length ? 1 : -1))];
  const containers = around.filter((node) => isItem(node) || isQuote(node)).reverse();
  const quotes = containers.filter(isQuote);

  const markers: Marker[] = [];
  for (const { name, from, to, parent } of marks) {
    const block = name === 'QuoteMark' ? quotes.shift() : parent;
    const boxed = name === 'TaskMarker' ? markers.pop() : undefined;
    if (block) markers.push({ block, from, ...boxed, to: wordsBehind(to) });
  }
  return {
    line,
    markers,
    wordsFrom,
    containers,
    around,
    isLiteral: around.some(isLiteral),
  };
}

/** Where the words of a line end: what publishes its line break stands behind them. */
export function wordsEndAt(state: EditorState, position: number): number {
  const line = state.doc.lineAt(position);
  const { name, from } = treeAround(state, line).resolveInner(line.to, -1);
  return name === 'HardBreak' ? from : line.to;
}

/** A stretch of a text with the blanks beside it in its lines, but for those that publish a line break. */
export function withBlanks(state: EditorState, { from, to }: TextRange): TextRange {
  const [first, last] = [state.doc.lineAt(from), state.doc.lineAt(to)];
  const blanks = last.text.slice(to - last.from).search(/\S|$/);
  return {
    from: first.from + first.text.slice(0, from - first.from).trimEnd().length,
    to: blanks > 0 ? Math.max(to, Math.min(to + blanks, wordsEndAt(state, to))) : to,
  };
}

/** Where the text before a place ends, in its line or one above. */
export function textEndBefore({ doc }: EditorState, position: number): number {
  let line = doc.lineAt(position);
  let text = line.text.slice(0, position - line.from);
  while (isGap(text) && line.number > 1) {
    line = doc.line(line.number - 1);
    ({ text } = line);
  }
  return line.from + text.trimEnd().length;
}

/** Where the text behind a place begins, in its line or one below. */
export function textStartBehind(state: EditorState, position: number): number {
  const { line, wordsFrom } = whatStandsAt(state, position);
  const behind = position + line.text.slice(position - line.from).search(/\S|$/);
  const isAtEnd = behind === line.to && line.number < state.doc.lines;
  return isAtEnd ? textStartBehind(state, line.to + 1) : Math.max(wordsFrom, behind);
}

/** Whether Markdown means something at a place: not in code, and not in the frontmatter. */
export function isProse(state: EditorState, position: number): boolean {
  const start = treeUpTo(state, position).resolveInner(position, -1);
  return ![...withParents(start)].some(
    ({ name, to }) => LITERAL.has(name) || (name === 'InlineCode' && position < to),
  );
}
