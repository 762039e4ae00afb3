import type { MarkdownIt } from 'markdown-it';
import { controlledTableStyleSpanAt } from '../tables/style-span.js';

const BREAK = /<br\s*(?:\/\s*)?>/iy;

/** The two HTML constructs besides images that documents may hold in their text. */
export function inlineHtml(markdown: MarkdownIt): void {
  const { ruler } = markdown.inline;
  const { rules } = markdown.renderer;

  ruler.before('html_inline', 'safe_html_break_inline', (state, silent) => {
    BREAK.lastIndex = state.pos;
    const tag = state.src[state.pos] === '<' ? BREAK.exec(state.src)?.[0] : undefined;
    if (!tag) return false;
    if (!silent) state.push('safe_html_break_inline', 'br', 0);
    state.pos += tag.length;
    return true;
  });
  rules['safe_html_break_inline'] = () => '<br>';

  /** Where a text's last closing tag stands, so that unclosed tags don't search for one each. */
  let lastClosing = { source: '', at: -1 };
  const mayHoldSpan = (source: string, position: number) => {
    if (source[position] !== '<') return false;
    if (source !== lastClosing.source) lastClosing = { source, at: source.lastIndexOf('</') };
    return position < lastClosing.at;
  };
  ruler.before('html_inline', 'safe_text_color_span_inline', (state, silent) => {
    if (!mayHoldSpan(state.src, state.pos)) return false;
    const span = controlledTableStyleSpanAt(state.src.slice(state.pos, state.posMax));
    if (!span) return false;
    if (!silent) {
      const token = state.push('safe_text_color_span_inline', 'span', 0);
      token.children = [];
      token.content = span.content;
      token.attrs = [
        ['class', colorClasses(span.color, span.backgroundColor)],
        ['style', colorStyle(span.color, span.backgroundColor)],
      ];
      markdown.inline.parse(span.content, markdown, state.env, token.children);
    }
    state.pos += span.length;
    return true;
  });
  rules['safe_text_color_span_inline'] = (tokens, index, options, env, renderer) => {
    const token = tokens[index];
    if (!token) return '';
    const content = renderer.renderInline(token.children ?? [], options, env);
    return `<span${renderer.renderAttrs(token)}>${content}</span>`;
  };
}

function colorClasses(color: string | null, backgroundColor: string | null): string {
  return [color && 'tessen-text-color', backgroundColor && 'tessen-text-highlight']
    .filter(Boolean)
    .join(' ');
}

function colorStyle(color: string | null, backgroundColor: string | null): string {
  return [color && `color:${color}`, backgroundColor && `background-color:${backgroundColor}`]
    .filter(Boolean)
    .join(';');
}
