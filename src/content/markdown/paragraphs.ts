import type { MarkdownIt } from 'markdown-it';
import {
  type RenderEnvironment,
  sourceBlockClose,
  sourceBlockOpen,
  sourceRangeOf,
} from './source-block.js';

/** A paragraph is one selection, however many lines it has. Those in lists belong to their items. */
export function paragraphs(markdown: MarkdownIt, environment: RenderEnvironment): void {
  const { rules } = markdown.renderer;
  const isInList = () => environment.listWrapStack.length > 0;

  rules['paragraph_open'] = (tokens, index, options, _env, renderer) => {
    const token = tokens[index];
    const html = renderer.renderToken(tokens, index, options);
    const range = token && !isInList() ? sourceRangeOf(token, environment) : null;
    return token && range ? sourceBlockOpen(token, environment, { ranges: [range] }) + html : html;
  };
  rules['paragraph_close'] = (tokens, index, options, _env, renderer) =>
    renderer.renderToken(tokens, index, options) + (isInList() ? '' : sourceBlockClose());
}
