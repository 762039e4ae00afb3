import type { MarkdownIt } from 'markdown-it';
import { isMdxLiteToken, mdxLiteBlockRule } from '../mdx-lite/block-rule.js';
import { renderMdxLiteComponent } from '../mdx-lite/render.js';
import { environmentOf } from './environment.js';
import {
  type RenderEnvironment,
  sourceBlockClose,
  sourceBlockOpen,
  sourceRangeOf,
  type SourceSpan,
} from './source-block.js';

/** A component has a button for each of its lines; beyond these, one for all the others. */
const MAX_LINE_BUTTONS = 2_000;

function lineRanges(span: SourceSpan, environment: RenderEnvironment) {
  const block = sourceRangeOf(span, environment);
  if (!block || block.end - block.start < MAX_LINE_BUTTONS) return [];
  const lines = Array.from({ length: MAX_LINE_BUTTONS }, (_, index) => block.start + index);
  return [
    ...lines.map((line) => ({ start: line, end: line })),
    { start: block.start + MAX_LINE_BUTTONS, end: block.end },
  ];
}

/** MDX-lite components such as `<Chart>`, each a block of its own. */
export function components(markdown: MarkdownIt): void {
  // Before the headings: a "---" line inside a component would make one of its first line.
  markdown.block.ruler.after('code', 'mdx_lite_component', mdxLiteBlockRule, {
    alt: ['paragraph', 'reference', 'blockquote'],
  });
  markdown.renderer.rules['mdx_lite_component'] = (tokens, index, _options, env) => {
    const token = tokens[index];
    if (!isMdxLiteToken(token)) return '';
    const environment = environmentOf(env);
    const html = renderMdxLiteComponent(token, { locale: environment.translate.locale });
    return (
      sourceBlockOpen(token, environment, { ranges: lineRanges(token, environment) }) +
      html +
      sourceBlockClose()
    );
  };
}
