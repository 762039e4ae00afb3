import type { StateBlock, Token } from 'markdown-it';
import { lineText, mayBeginWithTag } from '../block-lines.js';
import { closesMdxLiteComponent, mdxLiteOpeningFrom, type MdxLiteAttributes } from './syntax.js';

/** What the block rule leaves in the token stream for `renderMdxLiteComponent`. */
export interface MdxLiteToken {
  readonly meta: { readonly name: string; readonly attributes: MdxLiteAttributes };
  readonly content: string;
}

/** Only the block rule makes tokens of this type. */
export function isMdxLiteToken(token: Token | undefined): token is Token & MdxLiteToken {
  return token?.type === 'mdx_lite_component';
}

/** A list item or quote ends before the first line of text that is indented less than it. */
function leavesContainer(state: StateBlock, line: number, indent: number): boolean {
  return !state.isEmpty(line) && (state.sCount[line] ?? 0) < indent;
}

/**
 * For each parse, how far a component name is known to have no closing line, by nesting level:
 * thousands of unclosed tags then cost one search, not one each.
 */
const searchedUntil = new WeakMap<StateBlock, Map<string, number>>();

function closingLine(
  state: StateBlock,
  name: string,
  openingEnd: number,
  endLine: number,
): number | null {
  const searched = searchedUntil.get(state) ?? new Map<string, number>();
  searchedUntil.set(state, searched);
  const key = `${state.level} ${name}`;
  if (openingEnd < (searched.get(key) ?? 0)) return null;

  let line = openingEnd + 1;
  for (; line < endLine && !leavesContainer(state, line, state.blkIndent); line += 1) {
    if (closesMdxLiteComponent(lineText(state, line), name)) return line;
  }
  searched.set(key, line);
  return null;
}

/** A block rule of the Markdown parser: one component block becomes one token. */
export function mdxLiteBlockRule(
  state: StateBlock,
  startLine: number,
  endLine: number,
  silent: boolean,
): boolean {
  if (!mayBeginWithTag(state, startLine)) return false;
  const startIndent = state.sCount[startLine] ?? 0;
  if (startIndent - state.blkIndent >= 4 || (state.afterReference && !silent)) return false;

  // A line that would end the paragraph of a list item may itself stand outside that item.
  const indent = Math.min(startIndent, state.blkIndent);
  const opening = mdxLiteOpeningFrom((index) => {
    const line = startLine + index;
    const inside = line < endLine && !leavesContainer(state, line, indent);
    return inside ? lineText(state, line) : undefined;
  });
  if (!opening) return false;
  if (silent) return true;

  const { name, attributes, selfClosing } = opening;
  const openingEnd = startLine + opening.endIndex;
  const end = selfClosing ? openingEnd : closingLine(state, name, openingEnd, endLine);
  if (end === null) return false;

  const token = state.push('mdx_lite_component', '', 0);
  token.map = [startLine, end + 1];
  token.meta = { name, attributes } satisfies MdxLiteToken['meta'];
  token.content = state.getLines(openingEnd + 1, end, state.blkIndent, false);
  state.line = end + 1;
  return true;
}
