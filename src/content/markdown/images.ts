import type { MarkdownIt, StateBlock } from 'markdown-it';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import { lineText, mayBeginWithTag } from '../block-lines.js';
import { escapeAttribute, escapeText } from '../html-escape.js';
import { environmentOf } from './environment.js';
import { readDocumentImageTag } from './image-tag.js';
import { transformDestination } from './repository-links.js';
import { sourceBlockClose, sourceBlockOpen } from './source-block.js';

const IMAGE_LINE = /^<img(?!\w)[^>]*>$/i;
const GALLERY_LINE = /^<p>\s*(?:<img(?!\w)[^<>]*>\s*)+<\/p>$/i;
const GALLERY_IMAGE = /<img(?!\w)[^<>]*>/gi;
const INLINE_IMAGE = /<img(?!\w)[^<>]*>/iy;

export function renderSafeImageHtml(
  rawTag: string,
  options: MarkdownRenderOptions,
  { inline = false }: { readonly inline?: boolean } = {},
): string {
  const tag = readDocumentImageTag(rawTag);
  if (tag.src === '') return escapeText(rawTag);
  const attributes = [
    ['data-image-align', tag.align],
    ['data-image-caption', tag.caption || null],
    ['src', transformDestination(tag.src, options, 'asset')],
    ['alt', tag.alt],
    ['width', tag.width || null],
    ['height', tag.height || null],
  ] as const;
  const attributeText = attributes
    .flatMap(([name, value]) => (value === null ? [] : [` ${name}="${escapeAttribute(value)}"`]))
    .join('');
  const [frame, captionTag] = inline ? ['span', 'span'] : ['figure', 'figcaption'];
  const caption = tag.caption
    ? `<${captionTag} class="tessen-image-caption">${escapeText(tag.caption)}</${captionTag}>`
    : '';
  return `<${frame} class="tessen-image-frame is-align-${tag.align}" data-image-align="${tag.align}"><img class="tessen-image" data-tessen-image="true"${attributeText}>${caption}</${frame}>`;
}

/** A block rule for a line that matches as a whole; it needs no blank line before it. */
function lineRule(type: string, pattern: RegExp) {
  return (state: StateBlock, line: number, _endLine: number, silent: boolean): boolean => {
    if (!mayBeginWithTag(state, line)) return false;
    const text = lineText(state, line).trim();
    if (!pattern.test(text)) return false;
    if (silent) return true;
    const token = state.push(type, '', 0);
    token.block = true;
    token.content = text;
    token.map = [line, line + 1];
    state.line = line + 1;
    return true;
  };
}

/** Images in Markdown, and the image tags that the editor writes for sizes and captions. */
export function images(markdown: MarkdownIt): void {
  const { rules } = markdown.renderer;

  const interruptsParagraphs = { alt: ['paragraph'] };
  const imageLine = lineRule('safe_image_html', IMAGE_LINE);
  const galleryLine = lineRule('safe_image_gallery_html', GALLERY_LINE);
  markdown.block.ruler.before('paragraph', 'safe_image_html', imageLine, interruptsParagraphs);
  markdown.block.ruler.before(
    'paragraph',
    'safe_image_gallery_html',
    galleryLine,
    interruptsParagraphs,
  );
  markdown.inline.ruler.before('html_inline', 'safe_image_html_inline', (state, silent) => {
    INLINE_IMAGE.lastIndex = state.pos;
    const tag = state.src[state.pos] === '<' ? INLINE_IMAGE.exec(state.src)?.[0] : undefined;
    if (!tag) return false;
    if (!silent) state.push('safe_image_html_inline', '', 0).content = tag;
    state.pos += tag.length;
    return true;
  });

  rules['safe_image_html'] = (tokens, index, _options, env) => {
    const token = tokens[index];
    if (!token) return '';
    const environment = environmentOf(env);
    const html = renderSafeImageHtml(token.content, environment.options);
    return sourceBlockOpen(token, environment) + html + sourceBlockClose();
  };
  rules['safe_image_gallery_html'] = (tokens, index, _options, env) => {
    const token = tokens[index];
    if (!token) return '';
    const environment = environmentOf(env);
    const members = (token.content.match(GALLERY_IMAGE) ?? []).map((tag) =>
      renderSafeImageHtml(tag, environment.options, { inline: true }),
    );
    const gallery = `<div class="tessen-image-gallery">${members.join('')}</div>`;
    return sourceBlockOpen(token, environment) + gallery + sourceBlockClose();
  };
  rules['safe_image_html_inline'] = (tokens, index, _options, env) =>
    renderSafeImageHtml(tokens[index]?.content ?? '', environmentOf(env).options, { inline: true });

  const renderImage = rules['image'];
  rules['image'] = (tokens, index, rendererOptions, env, renderer) => {
    const token = tokens[index];
    if (!token || !renderImage) return '';
    const source = token.attrGet('src');
    const { options } = environmentOf(env);
    if (source) token.attrSet('src', transformDestination(String(source), options, 'asset'));
    token.attrSet('class', 'tessen-image');
    token.attrSet('data-tessen-image', 'true');
    token.attrSet('data-image-align', 'left');
    const image = renderImage(tokens, index, rendererOptions, env, renderer);
    return `<span class="tessen-image-frame is-align-left" data-image-align="left">${image}</span>`;
  };
}
