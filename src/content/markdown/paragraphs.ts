import type { MarkdownIt } from 'markdown-it';
import { environmentOf } from './environment.js';
import {
  type RenderEnvironment,
  sourceBlockClose,
  sourceBlockOpen,
  sourceRangeOf,
} from './source-block.js';

const isInList = ({ listWrapStack }: RenderEnvironment) => listWrapStack.length > 0;

/** A paragraph is one selection, however many lines it has. Those in lists belong to their items. */
export function paragraphs(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;
  rules['paragraph_open'] = (tokens, index, options, env, renderer) => {
    const token = tokens[index];
    const environment = environmentOf(env);
    const html = renderer.renderToken(tokens, index, options);
    const range = token && !isInList(environment) ? sourceRangeOf(token, environment) : null;
    return token && range ? sourceBlockOpen(token, environment, { ranges: [range] }) + html : html;
  };
  rules['paragraph_close'] = (tokens, index, options, env, renderer) =>
    renderer.renderToken(tokens, index, options) +
    (isInList(environmentOf(env)) ? '' : sourceBlockClose());
}
