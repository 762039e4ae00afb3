import type { MarkdownIt, Token } from 'markdown-it';
import { environmentOf } from './environment.js';
import {
  type RenderEnvironment,
  sourceBlockClose,
  sourceBlockOpen,
  sourceRangeOf,
} from './source-block.js';

const isListOpening = ({ type }: Token) =>
  type === 'bullet_list_open' || type === 'ordered_list_open';
const isListClosing = ({ type }: Token) =>
  type === 'bullet_list_close' || type === 'ordered_list_close';

/** The first lines of a list's items, at every depth. */
function itemLines(
  tokens: readonly Token[],
  listIndex: number,
  environment: RenderEnvironment,
): number[] {
  const lines: number[] = [];
  let depth = 0;
  for (let index = listIndex; index < tokens.length; index += 1) {
    const token = tokens[index];
    if (!token) break;
    if (isListOpening(token)) depth += 1;
    if (isListClosing(token)) depth -= 1;
    if (depth === 0) break;
    const range = token.type === 'list_item_open' ? sourceRangeOf(token, environment) : null;
    if (range) lines.push(range.start);
  }
  return lines;
}

/** A whole list, nested ones included, stands in one wrapper with a button for each item. */
export function lists(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;

  for (const kind of ['bullet_list', 'ordered_list']) {
    rules[`${kind}_open`] = (tokens, index, options, env, renderer) => {
      const token = tokens[index];
      const environment = environmentOf(env);
      const { listWrapStack } = environment;
      const isTopLevel = listWrapStack.length === 0;
      listWrapStack.push(isTopLevel);
      const html = renderer.renderToken(tokens, index, options);
      if (!token || !isTopLevel) return html;
      const lines = itemLines(tokens, index, environment);
      return sourceBlockOpen(token, environment, { lineLayout: 'list', lines }) + html;
    };
    rules[`${kind}_close`] = (tokens, index, options, env, renderer) =>
      renderer.renderToken(tokens, index, options) +
      (environmentOf(env).listWrapStack.pop() ? sourceBlockClose() : '');
  }

  rules['list_item_open'] = (tokens, index, options, env, renderer) => {
    const token = tokens[index];
    const range = token && sourceRangeOf(token, environmentOf(env));
    if (range) token.attrSet('data-source-list-line', range.start);
    return renderer.renderToken(tokens, index, options);
  };
}
