import type { MarkdownIt } from 'markdown-it';
import { isMdxLiteToken, mdxLiteBlockRule } from '../mdx-lite/block-rule.js';
import { renderMdxLiteComponent } from '../mdx-lite/render.js';
import { type RenderEnvironment, sourceBlockClose, sourceBlockOpen } from './source-block.js';

/** MDX-lite components such as `<Chart>`, each a block of its own. */
export function components(markdown: MarkdownIt, environment: RenderEnvironment): void {
  // Before the headings: a "---" line inside a component would make one of its first line.
  markdown.block.ruler.after('code', 'mdx_lite_component', mdxLiteBlockRule, {
    alt: ['paragraph', 'reference', 'blockquote'],
  });
  const { locale } = environment.translate;
  markdown.renderer.rules['mdx_lite_component'] = (tokens, index) => {
    const token = tokens[index];
    if (!isMdxLiteToken(token)) return '';
    const html = renderMdxLiteComponent(token, { locale });
    return sourceBlockOpen(token, environment) + html + sourceBlockClose();
  };
}
