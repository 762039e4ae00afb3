import type { MarkdownIt } from 'markdown-it';
import { environmentOf } from './environment.js';
import { plainHeadingText } from './plain-text.js';
import { sourceBlockClose, sourceBlockOpen } from './source-block.js';

function headingSlug(source: string): string {
  const words = plainHeadingText(source)
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u);
  return words.filter(Boolean).join('-') || 'section';
}

function uniqueHeadingId(slug: string, headingIds: Map<string, number>): string {
  let id = slug;
  let number = headingIds.get(slug) ?? 1;
  while (headingIds.has(id)) {
    number += 1;
    id = `${slug}-${number}`;
  }
  headingIds.set(slug, number);
  if (id !== slug) headingIds.set(id, 1);
  return id;
}

/** Headings get an id to link to, unique within the document. */
export function headings(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;
  rules['heading_open'] = (tokens, index, options, env, renderer) => {
    const token = tokens[index];
    if (!token) return '';
    const environment = environmentOf(env);
    const slug = headingSlug(tokens[index + 1]?.content || 'section');
    token.attrSet('id', uniqueHeadingId(slug, environment.headingIds));
    return sourceBlockOpen(token, environment) + renderer.renderToken(tokens, index, options);
  };
  rules['heading_close'] = (tokens, index, options, _env, renderer) =>
    renderer.renderToken(tokens, index, options) + sourceBlockClose();
}
