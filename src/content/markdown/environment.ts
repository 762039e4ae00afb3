import type { Env } from 'markdown-it';
import { createTranslator } from '../../../public/i18n.js';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import { MARKDOWN_MESSAGES } from './messages.js';
import { gutterMarkup, type RenderEnvironment } from './source-block.js';

declare module 'markdown-it' {
  interface Env {
    document?: RenderEnvironment;
  }
}

/** Of a document that begins behind as many lines of front matter. */
export function createEnvironment(
  options: MarkdownRenderOptions = {},
  lineOffset = 0,
): RenderEnvironment {
  const translate = createTranslator(MARKDOWN_MESSAGES, options.locale);
  return {
    options,
    lineOffset,
    translate,
    gutter: gutterMarkup(translate),
    listWrapStack: [],
    headingIds: new Map(),
  };
}

/** The parser hands its own environment to each rule; what our rules share is a part of it. */
export function environmentOf(env: Env = {}): RenderEnvironment {
  return (env.document ??= createEnvironment());
}
