import path from 'node:path';
import { GFM, InlineContext, type MarkdownConfig, parser } from '@lezer/markdown';
import { endlessTextIsPlain } from '../../content/endless-text.js';
import { unescapeAttribute } from '../../content/html-escape.js';
import { decodeLinkPath, encodeLinkPath, resolveLinkPath } from '../../content/link-path.js';
import type { TextRange } from '../../types/source-lines.js';

/** The span of a link's destination, and the text that takes its place. */
export interface ReferenceReplacement extends TextRange {
  readonly value: string;
}

export interface ReferenceRewriteResult {
  readonly referenceCount: number;
  readonly rewrittenSource: string;
  readonly replacements: readonly ReferenceReplacement[];
}

const CLOSING_BRACKET = ']'.charCodeAt(0);
const OPENING_PARENTHESIS = '('.charCodeAt(0);

/**
 * The parser takes any brackets for a link to a definition, and then misses the links around and right
 * behind them. Here only definitions matter, so brackets without a destination are words.
 */
const bracketsAreWords: MarkdownConfig = {
  parseInline: [
    {
      name: 'BracketedWords',
      before: 'LinkEnd',
      parse(context, next, position) {
        const isEnd = next === CLOSING_BRACKET;
        if (!isEnd || context.char(position + 1) === OPENING_PARENTHESIS) return -1;
        const { linkStart, imageStart } = InlineContext;
        const starts = [linkStart, imageStart].map((type) => context.findOpeningDelimiter(type));
        const start = Math.max(...starts.map((index) => index ?? -1));
        if (start < 0) return -1;
        for (const element of context.takeContent(start)) context.addElement(element);
        return position + 1;
      },
    },
  ],
};

const HTML_DESTINATION = /(?<!\w)(?:href|src)\s*=\s*(?:"([^"]*)"|'([^']*)')/dgi;
const DEFINITION = /^[ \t]{0,3}\[[^\]\r\n\u2028\u2029]+\]:[ \t]*(?:<([^>\r\n]+)>|(\S+))/dgm;

/** Where the groups of a pattern match, whichever of them does. */
function matchedSpans(text: string, pattern: RegExp, offset = 0): TextRange[] {
  return Array.from(text.matchAll(pattern)).flatMap((match) => {
    const span = match.indices?.slice(1).find((group) => group !== undefined);
    return span ? [{ from: span[0] + offset, to: span[1] + offset }] : [];
  });
}

const LINK_DESTINATION = /\]\(\s*(?:<([^<>\n]*)>|((?:[^\s()<>]+|\([^\s()<>]*\))+))/;
const ANY_DESTINATION = new RegExp(`${LINK_DESTINATION.source}|${HTML_DESTINATION.source}`, 'dgi');

const markdown = parser.configure([
  GFM,
  // Pages show tags as text, and the links between them as links.
  { remove: ['HTMLBlock'] },
  bracketsAreWords,
  endlessTextIsPlain((context) => {
    for (const { from, to } of matchedSpans(context.text, ANY_DESTINATION, context.offset)) {
      context.addElement(context.elt('URL', from, to));
    }
  }),
]);

/** Everything in a document that can lead to a file, without angle brackets and quotes. */
function destinationsIn(source: string): TextRange[] {
  const code: TextRange[] = [];
  const destinations: TextRange[] = [];
  // The parser knows "\n" alone. Every place stays where it is.
  const lines = source.replaceAll('\r\n', ' \n').replaceAll('\r', '\n');
  markdown.parse(lines).iterate({
    enter({ name, from, to }) {
      switch (name) {
        case 'CodeBlock':
        case 'FencedCode':
        case 'InlineCode':
          code.push({ from, to });
          break;
        case 'URL': {
          const isWrapped = source[from] === '<' && source[to - 1] === '>';
          destinations.push(isWrapped ? { from: from + 1, to: to - 1 } : { from, to });
          break;
        }
        case 'HTMLTag':
          for (const span of matchedSpans(source.slice(from, to), HTML_DESTINATION, from)) {
            destinations.push(span);
          }
      }
    },
  });
  // The parser takes a line for a definition only where a paragraph may begin.
  let next = 0;
  const definitions = matchedSpans(source, DEFINITION).filter(({ from, to }) => {
    while ((code[next]?.to ?? Infinity) <= from) next += 1;
    return (code[next]?.from ?? Infinity) >= to;
  });
  return [...destinations, ...definitions];
}

/** Parsing takes long, and few documents hold a file's name at all. */
function mayRefer(source: string, targetPath: string): boolean {
  const name = path.posix.basename(targetPath);
  const readable = () =>
    (/[&<>"']/.test(name) ? unescapeAttribute(source) : source).replace(
      /(?:%[0-9a-f]{2})+/gi,
      (escapes) => decodeLinkPath(escapes) ?? escapes,
    );
  return source.includes(name) || readable().includes(name);
}

function referencesTo(targetPath: string, source: string, sourcePath: string): TextRange[] {
  if (!mayRefer(source, targetPath)) return [];
  const references = destinationsIn(source)
    .filter(({ from, to }) => {
      const destination = unescapeAttribute(source.slice(from, to));
      const options = { keepTrailingSlash: true };
      return resolveLinkPath(sourcePath, destination, options)?.path === targetPath;
    })
    .sort((left, right) => left.from - right.from || left.to - right.to);
  // Most definitions are found twice.
  const kept: TextRange[] = [];
  for (const reference of references) {
    if (reference.from >= (kept.at(-1)?.to ?? 0)) kept.push(reference);
  }
  return kept;
}

/** The destination of the renamed file in the style of the old one. */
function redirect(destination: string, sourcePath: string, replacementPath: string): string {
  // An escaped apostrophe holds a "#" of its own.
  const [written = ''] = /^(?:&#39;|[^?#])*/.exec(destination) ?? [];
  const suffix = destination.slice(written.length);
  if (written.startsWith('/')) return encodeLinkPath(`/${replacementPath}`) + suffix;
  const folder = path.posix.dirname(`/${sourcePath}`);
  const relativePath = path.posix.relative(folder, `/${replacementPath}`);
  const prefix = written.startsWith('./') && !relativePath.startsWith('.') ? './' : '';
  return prefix + encodeLinkPath(relativePath) + suffix;
}

/**
 * Finds the links, pictures and definitions that lead from a document to a file. With a replacement
 * path they lead there instead; without one they are only counted.
 */
export function rewriteMarkdownRepositoryReferences({
  source,
  sourcePath,
  targetPath,
  replacementPath = '',
}: {
  readonly source: string;
  readonly sourcePath: string;
  readonly targetPath: string;
  readonly replacementPath?: string;
}): ReferenceRewriteResult {
  const replacements = referencesTo(targetPath, source, sourcePath).map(({ from, to }) => {
    const destination = source.slice(from, to);
    if (replacementPath === '') return { from, to, value: destination };
    const value = redirect(destination, sourcePath, replacementPath);
    // A name like "it's" would end the attribute.
    return { from, to, value: source[from - 1] === "'" ? value.replaceAll("'", '%27') : value };
  });
  return {
    referenceCount: replacements.length,
    rewrittenSource: replaceSpans(source, replacements),
    replacements,
  };
}

function replaceSpans(source: string, replacements: readonly ReferenceReplacement[]): string {
  let text = '';
  let done = 0;
  for (const { from, to, value } of replacements) {
    text += source.slice(done, from) + value;
    done = to;
  }
  return text + source.slice(done);
}
