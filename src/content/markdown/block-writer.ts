import type { Env, MarkdownIt, Token } from 'markdown-it';
import { escapeText } from '../html-escape.js';

/** What no inline rule begins with is text; so is a line break without blanks beside it. */
const MARK = /[&*<[\\_`~]| \n|\n[ \t]/;

const PIECE_LENGTH = 4096;

/** What links to definitions may add to a document. A long table leads to one from each of its cells. */
const MAX_REFERENCED_LENGTH = 2_000_000;

/**
 * A text that grew by "+=" is a tree of its parts, which the garbage collector visits one by one. A
 * search in it makes one text of them.
 */
function flattened(text: string): string {
  return /^$/.test(text) ? '' : text;
}

/**
 * The parser's own step makes the inline tokens of a whole document before the first one is written.
 * Without it, `writeBlocks` makes those of one block at a time.
 */
export function lateInlineText(markdown: MarkdownIt): void {
  markdown.core.ruler.disable(['inline', 'text_join']);
  // Escaped characters are text like any other, also in the description of an image.
  markdown.inline.ruler2.before('fragments_join', 'escapes_are_text', ({ tokens }) => {
    for (const token of tokens) if (token.type === 'text_special') token.type = 'text';
  });
}

/** Gives a block's text its inline tokens; plain text needs none. */
export function parseInlineText(markdown: MarkdownIt, text: Token, env: Env = {}): void {
  if (text.children?.length || !MARK.test(text.content)) return;
  text.children = [];
  markdown.inline.parse(text.content, markdown, env, text.children);
}

function writeInlineText(markdown: MarkdownIt, text: Token, env: Env): string {
  parseInlineText(markdown, text, env);
  const { children } = text;
  text.children = null;
  if (!children?.length) return escapeText(text.content);
  return markdown.renderer.renderInline(children, markdown.options, env);
}

/** The HTML of a document. */
export function writeBlocks(markdown: MarkdownIt, source: string, env: Env = {}): string {
  const { renderer, options } = markdown;
  const tokens = markdown.parse(source, env);
  if (env.references) env.referenceBudget = MAX_REFERENCED_LENGTH;

  let html = '';
  let piece = '';
  // The iterator of `entries` would make a pair for each token.
  for (let index = 0; index < tokens.length; index += 1) {
    const token = tokens[index];
    if (!token) break;
    const rule = renderer.rules[token.type];
    if (token.type === 'inline') piece += writeInlineText(markdown, token, env);
    else if (rule) piece += rule(tokens, index, options, env, renderer);
    else piece += renderer.renderToken(tokens, index, options);
    if (piece.length < PIECE_LENGTH) continue;
    html += flattened(piece);
    piece = '';
  }
  return html + piece;
}
