import type { MarkdownIt } from 'markdown-it';
import { environmentOf } from './environment.js';
import { renderMermaidShell } from './mermaid-shell.js';
import { sourceBlockClose, sourceBlockOpen, type SourceSpan } from './source-block.js';

interface CodeBlock extends SourceSpan {
  readonly type: string;
  readonly content: string;
}

function withoutLastLineBreak(text: string): string {
  return text.endsWith('\n') ? text.slice(0, -1) : text;
}

/** The numbers of the lines that hold a block's code; the fences are none of them. */
export function renderedCodeSourceLines(block: CodeBlock, lineOffset: number): number[] {
  if (!block.map || block.content === '') return [];
  const first = block.map[0] + lineOffset + (block.type === 'fence' ? 2 : 1);
  return withoutLastLineBreak(block.content)
    .split('\n')
    .map((_, index) => first + index);
}

/** Puts every line of rendered code into an element with its number. */
export function annotateRenderedCodeLines(html: string, lines: readonly number[]): string {
  const start = html.indexOf('>', html.indexOf('<code')) + 1;
  const end = html.lastIndexOf('</code>');
  if (lines.length === 0 || start === 0 || end < start) return html;
  const code = html.slice(start, end);
  const pieces = withoutLastLineBreak(code).split('\n');
  if (pieces.length !== lines.length) return html;
  const numbered = pieces.map(
    (piece, index) =>
      `<span class="source-code-line" data-source-code-line="${lines[index]}">${piece}</span>`,
  );
  const lastLineBreak = code.endsWith('\n') ? '\n' : '';
  return html.slice(0, start) + numbered.join('\n') + lastLineBreak + html.slice(end);
}

function isMermaid(info: string): boolean {
  return info.trim().split(/\s/, 1)[0]?.toLowerCase() === 'mermaid';
}

/** Code with a button and an element for each line; Mermaid diagrams as a shell that the page fills. */
export function codeBlocks(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;
  for (const kind of ['fence', 'code_block']) {
    const renderCode = rules[kind];
    rules[kind] = (tokens, index, options, env, renderer) => {
      const token = tokens[index];
      if (!token || !renderCode) return '';
      const environment = environmentOf(env);
      const lines = renderedCodeSourceLines(token, environment.lineOffset);
      if (kind === 'fence' && isMermaid(token.info)) {
        const [start, end] = [lines[0], lines.at(-1)];
        const ranges = start && end ? [{ start, end }] : [];
        return (
          sourceBlockOpen(token, environment, { lineLayout: 'diagram', ranges }) +
          renderMermaidShell(token.content, environment.translate) +
          sourceBlockClose()
        );
      }
      const html = renderCode(tokens, index, options, env, renderer);
      return (
        sourceBlockOpen(token, environment, { lineLayout: 'code', lines }) +
        annotateRenderedCodeLines(html, lines) +
        sourceBlockClose()
      );
    };
  }
}
