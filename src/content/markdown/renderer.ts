import MarkdownIt, { type Env } from 'markdown-it';
import type { MarkdownRenderOptions } from '../../types/documents.js';
import { lateInlineText, writeBlocks } from './block-writer.js';
import { codeBlocks } from './code-blocks.js';
import { components } from './components.js';
import { emphasis } from './emphasis.js';
import { createEnvironment } from './environment.js';
import { splitFrontMatter } from './front-matter.js';
import { headings } from './headings.js';
import { images } from './images.js';
import { inlineHtml } from './inline-html.js';
import { lists } from './lists.js';
import { paragraphs } from './paragraphs.js';
import { quotes } from './quotes.js';
import { repositoryLinks } from './repository-links.js';
import { tables } from './tables.js';

/** What documents show beyond the parser's own blocks. The order decides which rule is asked first. */
const FEATURES = [
  components,
  images,
  inlineHtml,
  emphasis,
  repositoryLinks,
  headings,
  paragraphs,
  quotes,
  lists,
  codeBlocks,
  tables,
] as const;

/** One for all documents: to make it takes as long as to render a short one. */
const markdown = new MarkdownIt({ html: false, linkify: false, typographer: false });
for (const feature of [lateInlineText, ...FEATURES]) markdown.use(feature);

/** Parses and renders one document, which begins behind as many lines of front matter. */
export function createRenderer(options: MarkdownRenderOptions = {}, lineOffset = 0) {
  const env: Env = { document: createEnvironment(options, lineOffset) };
  return {
    parse: (source: string) => markdown.parse(source, env),
    render: (source: string) => writeBlocks(markdown, source, env),
  };
}

/** The document as HTML: each block in a wrapper with its lines, links pointing into the workbench. */
export function renderMarkdown(source: string, options: MarkdownRenderOptions = {}): string {
  const [frontMatter, body] = splitFrontMatter(source);
  return createRenderer(options, frontMatter.split('\n').length - 1).render(body);
}
