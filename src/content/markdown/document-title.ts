import { openFenceAfter } from '../code-fence.js';
import { splitFrontMatter } from './front-matter.js';
import { plainHeadingText } from './plain-text.js';

/** Stricter than what the renderer strips: a title is only taken from a well-formed block. */
const FRONT_MATTER_CONTENT = /^\uFEFF?---[ \t]*\r?\n(?!---)([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)/;
const SCALAR_LINE = /^([A-Za-z_][A-Za-z0-9_-]*):\s*(\S.*|)$/;
const BLOCK_SCALAR = /^[|>][+-]?\d?$/;

function unquoted(value: string): string {
  const inside = /^(["'])(.*)\1$/.exec(value)?.[2];
  return inside === undefined ? value : inside.trim();
}

export function extractFrontmatterScalar(markdown: string, key: string): string {
  const content = FRONT_MATTER_CONTENT.exec(markdown)?.[1] ?? '';
  for (const line of content.split(/\r?\n/)) {
    const [, name, rawValue = ''] = SCALAR_LINE.exec(line) ?? [];
    const value = rawValue.trimEnd();
    if (name === key && value !== '' && !BLOCK_SCALAR.test(value)) return unquoted(value);
  }
  return '';
}

function firstHeading(body: string): string {
  let openFence = '';
  // Splitting the whole text would take longer than the search, which mostly ends at its top.
  for (const [line] of body.matchAll(/[^\n]+/g)) {
    openFence = openFenceAfter(line, openFence);
    const heading = openFence === '' ? /^#\s+(\S.*)\r?$/.exec(line)?.[1] : undefined;
    if (heading) return plainHeadingText(heading);
  }
  return '';
}

/** The front matter's title, else the first heading of the highest level, else an empty text. */
export function extractDocumentTitle(markdown: string): string {
  const [, body] = splitFrontMatter(markdown);
  return extractFrontmatterScalar(markdown, 'title') || firstHeading(body);
}

/** The document's title, else its file name. */
export function extractTitle(markdown: string, fallbackPath: string): string {
  return (
    extractDocumentTitle(markdown) || (fallbackPath.replace(/\/+$/, '').split('/').at(-1) ?? '')
  );
}
