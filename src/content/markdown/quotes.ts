import type { MarkdownIt } from 'markdown-it';

/** Longer than quotes are in which somebody left out a ">". */
const MAX_LINES = 500;

/**
 * The parser reads on for the end of a quote, though a line without ">" may end it right below its first
 * heading: a run of such quotes would take hours. So in a long one each such line ends it.
 */
export function quotes(markdown: MarkdownIt): void {
  markdown.block.ruler.before(
    'paragraph',
    'long_quote_end',
    // Tables ask the rules that end quotes, too.
    (state, line, _endLine, silent) =>
      silent && state.parentType === 'blockquote' && line - state.line > MAX_LINES,
    { alt: ['blockquote'] },
  );
}
