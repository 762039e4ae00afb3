import type { MarkdownIt, Token } from 'markdown-it';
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
export function lists(markdown: MarkdownIt, environment: RenderEnvironment): void {
  const { rules } = markdown.renderer;
  const { listWrapStack } = environment;

  for (const kind of ['bullet_list', 'ordered_list']) {
    rules[`${kind}_open`] = (tokens, index, options, _env, renderer) => {
      const token = tokens[index];
      const isTopLevel = listWrapStack.length === 0;
      listWrapStack.push(isTopLevel);
      const html = renderer.renderToken(tokens, index, options);
      if (!token || !isTopLevel) return html;
      const lines = itemLines(tokens, index, environment);
      return sourceBlockOpen(token, environment, { lineLayout: 'list', lines }) + html;
    };
    rules[`${kind}_close`] = (tokens, index, options, _env, renderer) =>
      renderer.renderToken(tokens, index, options) +
      (listWrapStack.pop() ? sourceBlockClose() : '');
  }

  rules['list_item_open'] = (tokens, index, options, _env, renderer) => {
    const token = tokens[index];
    const range = token && sourceRangeOf(token, environment);
    if (range) token.attrSet('data-source-list-line', range.start);
    return renderer.renderToken(tokens, index, options);
  };
}
