import createMarkdownIt, { type MarkdownIt } from 'markdown-it';
import { createTranslator } from '../../../public/i18n.js';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import { lateInlineText, writeBlocks } from './block-writer.js';
import { codeBlocks } from './code-blocks.js';
import { components } from './components.js';
import { splitFrontMatter } from './front-matter.js';
import { headings } from './headings.js';
import { images } from './images.js';
import { inlineHtml } from './inline-html.js';
import { lists } from './lists.js';
import { MARKDOWN_MESSAGES } from './messages.js';
import { paragraphs } from './paragraphs.js';
import { quotes } from './quotes.js';
import { repositoryLinks } from './repository-links.js';
import { gutterMarkup, type RenderEnvironment } from './source-block.js';
import { tables } from './tables.js';

/** What documents show beyond the parser's own blocks. The order decides which rule is asked first. */
const FEATURES = [
  components,
  images,
  inlineHtml,
  repositoryLinks,
  headings,
  paragraphs,
  quotes,
  lists,
  codeBlocks,
  tables,
] as const;

/** The parser and renderer of one document, which begins behind as many lines of front matter. */
export function createRenderer(options: MarkdownRenderOptions, lineOffset = 0): MarkdownIt {
  const markdown = createMarkdownIt({ html: false, linkify: false, typographer: false });
  lateInlineText(markdown);
  const translate = createTranslator(MARKDOWN_MESSAGES, options.locale);
  const environment: RenderEnvironment = {
    options,
    lineOffset,
    translate,
    gutter: gutterMarkup(translate),
    listWrapStack: [],
    headingIds: new Map(),
  };
  for (const feature of FEATURES) feature(markdown, environment);
  return markdown;
}

/** The document as HTML: each block in a wrapper with its lines, links pointing into the workbench. */
export function renderMarkdown(source: string, options: MarkdownRenderOptions = {}): string {
  const [frontMatter, body] = splitFrontMatter(source);
  return writeBlocks(createRenderer(options, frontMatter.split('\n').length - 1), body);
}
