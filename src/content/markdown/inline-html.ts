import type { MarkdownIt, StateInline } from 'markdown-it';
import { styleSpanReader } from '../tables/style-span.js';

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

  const spanReaders = new WeakMap<StateInline, ReturnType<typeof styleSpanReader>>();
  ruler.before('html_inline', 'safe_text_color_span_inline', (state, silent) => {
    if (state.src[state.pos] !== '<') return false;
    const spanAt = spanReaders.get(state) ?? styleSpanReader(state.src);
    spanReaders.set(state, spanAt);
    const span = spanAt(state.pos);
    if (!span || state.pos + span.length > state.posMax) return false;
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
