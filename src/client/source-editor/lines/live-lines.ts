import { firstWhere } from '../../../../public/first-where.js';
import { mdxLiteComponentOpeningAtLines } from '../../../content/mdx-lite/syntax.js';
import type { LiveFrontmatterField, LiveMarkdownLink } from '../../../types/source-editor.js';

/** A stretch of one line with a style of its own. */
export interface LiveInlineRange {
  readonly from: number;
  readonly to: number;
  readonly className: string;
  readonly attributes?: Readonly<Record<string, string>>;
}

interface LiveMark extends LiveInlineRange {
  readonly type: 'mark';
}

/** A stretch that a widget with a text of its own stands for. */
interface LiveReplacement extends LiveInlineRange {
  readonly type: 'replace';
  readonly widget: string;
}

export type LiveVisualRange = LiveMark | LiveReplacement;

export interface LiveLineContext {
  readonly lineNumber: number;
  readonly text: string;
  readonly inFrontmatter: boolean;
  readonly inCodeBlock: boolean;
  readonly inMdxComponent: boolean;
}

export const LIST_MARKER_CLASS = 'cm-live-list-widget';
const MARKER = 'cm-live-marker';

const HEADING = /^(#{1,6})\s+/;
const QUOTE = /^\s*>+\s?/;
const LIST_ITEM = /^(\s*)([-*+]|\d+\.)\s+/;
const RULE = /^\s{0,3}([-*_])\1{2,}\s*$/;
const FRONTMATTER_FIELD = /^([\w-]+):(\s*)(\S.*)$/;

/** Escaped characters and inline code, whose marks are text. */
const LITERAL = /\\[\\`*_[\]]|(?<!`)(`+)(?!`)(.*?[^`])\1(?!`)/g;
const STRONG = [/(\*\*)([^*]+)\*\*/g, /(__)([^_]+)__/g];
/** Brackets without a destination are taken, too: else each "[" before them would be tried. */
const LINK = /\[([^\]]+)(?:\](?:\(((?:\\.|[^()\\]|\([^()]*\))+)\))?|$)/g;
const LINK_TITLE = /(?<!\s)\s+(?:"[^"]*"|'[^']*'|\([^()]*\))\s*$/;

/** The marks of a fence; backticks further on in the line make it inline code. */
export function fenceOf(text: string): string | null {
  return /^\s*(?:(`{3,})[^`]*$|(~{3,}))/.exec(text)?.slice(1).join('') || null;
}

export function liveMdxComponentForLine(text: string): { name: string; title: string } | null {
  const opening = mdxLiteComponentOpeningAtLines([text]);
  return opening && { name: opening.name, title: opening.attributes['title'] ?? '' };
}

/** How large a line is written as a heading, from 1 to 3; 0 for any other line. */
export function headingLevelOf(text: string): number {
  return Math.min(HEADING.exec(text)?.[1]?.length ?? 0, 3);
}

/** The classes that give a line the look of its kind, empty for a plain one. */
export function liveClassForLine(line: LiveLineContext): string {
  const { lineNumber, text } = line;
  if (line.inFrontmatter || (lineNumber === 1 && text.trim() === '---')) {
    return 'cm-live-frontmatter';
  }
  if (!line.inCodeBlock && liveMdxComponentForLine(text))
    return 'cm-live-mdx-component cm-live-mdx-component-start';
  if (line.inMdxComponent) return 'cm-live-mdx-component';
  if (fenceOf(text)) return 'cm-live-code cm-live-code-fence';
  if (line.inCodeBlock) return 'cm-live-code';
  if (RULE.test(text)) return 'cm-live-horizontal-rule';
  const level = headingLevelOf(text);
  if (level > 0) return `cm-live-heading cm-live-heading-${level}`;
  if (QUOTE.test(text)) return 'cm-live-blockquote';
  return LIST_ITEM.test(text) ? 'cm-live-list' : '';
}

/**
 * About how far the text of a list item stands from the margin, where its further rows begin too: all
 * but the blanks before it is as wide as the theme makes it.
 */
export function hangingOf(
  text: string,
  { isActiveLine }: { readonly isActiveLine: boolean },
): string {
  const [, indent = '', bullet = ''] = LIST_ITEM.exec(text) ?? [];
  const blanks = `${indent.length * 0.3}em`;
  if (isActiveLine) return `calc(${blanks} + ${bullet.length * 0.6 + 0.3}em)`;
  return bullet.endsWith('.')
    ? `calc(${blanks} + ${bullet.length - 1}ch + 0.8em)`
    : `calc(${blanks} + 1.5em)`;
}

function withoutLiterals(text: string): string {
  return text.replace(LITERAL, (literal) => '.'.repeat(literal.length));
}

export function liveMarkdownLinksForLine(text: string): LiveMarkdownLink[] {
  return Array.from(withoutLiterals(text).matchAll(LINK)).flatMap((match) => {
    const [whole, label = '', target] = match;
    if (target === undefined) return [];
    const textFrom = match.index + 1;
    const textTo = textFrom + label.length;
    const destinationFrom = textTo + 2;
    const destinationTo = destinationFrom + target.replace(LINK_TITLE, '').length;
    return {
      from: match.index,
      to: match.index + whole.length,
      textFrom,
      textTo,
      destinationFrom,
      destinationTo,
      text: text.slice(textFrom, textTo),
      href: text.slice(destinationFrom, destinationTo),
    };
  });
}

/** The link at an offset; the offset behind its end still belongs to it. */
export function liveMarkdownLinkAtPosition(
  text: string,
  position: number,
): LiveMarkdownLink | null {
  const isAt = ({ from, to }: LiveMarkdownLink) => from <= position && position <= to;
  return liveMarkdownLinksForLine(text).find(isAt) ?? null;
}

function linkRanges(link: LiveMarkdownLink): LiveInlineRange[] {
  const { from, to, textFrom, textTo, destinationFrom, destinationTo } = link;
  const attributes = {
    'data-live-link': 'true',
    'data-live-link-from': String(from),
    'data-live-link-to': String(to),
  };
  return [
    { from, to: textFrom, className: MARKER },
    { from: textFrom, to: textTo, className: 'cm-live-link-text', attributes },
    { from: textTo, to: destinationFrom, className: MARKER },
    {
      from: destinationFrom,
      to: destinationTo,
      className: `${MARKER} cm-live-link-destination`,
    },
    { from: destinationTo, to, className: MARKER },
  ];
}

/** A text between two equal delimiters, each of them a marker. */
function delimitedRanges(match: RegExpExecArray, className: string): LiveInlineRange[] {
  const [whole, delimiter = ''] = match;
  const [from, to] = [match.index, match.index + whole.length];
  const [innerFrom, innerTo] = [from + delimiter.length, to - delimiter.length];
  return [
    { from, to: innerFrom, className: MARKER },
    { from: innerFrom, to: innerTo, className },
    { from: innerTo, to, className: MARKER },
  ];
}

function inDocumentOrder<Range extends LiveInlineRange>(ranges: Range[]): Range[] {
  return ranges.sort((a, b) => a.from - b.from || a.to - b.to);
}

/** The markers of a line and the texts that they style. */
export function liveInlineRangesForLine(text: string): LiveInlineRange[] {
  const ranges: LiveInlineRange[] = [];
  const heading = HEADING.exec(text)?.[1];
  if (heading) ranges.push({ from: 0, to: heading.length, className: MARKER });
  const quote = QUOTE.exec(text)?.[0];
  if (quote) ranges.push({ from: 0, to: quote.length, className: MARKER });
  const [, indent = '', bullet] = LIST_ITEM.exec(text) ?? [];
  if (bullet) {
    const from = indent.length;
    ranges.push({ from, to: from + bullet.length, className: MARKER });
  }

  const words = withoutLiterals(text);
  let prose = '';
  for (const link of liveMarkdownLinksForLine(text)) {
    ranges.push(...linkRanges(link));
    prose += words.slice(prose.length, link.textTo) + ' '.repeat(link.to - link.textTo);
  }
  prose += words.slice(prose.length);
  for (const pattern of STRONG) {
    for (const match of prose.matchAll(pattern)) {
      ranges.push(...delimitedRanges(match, 'cm-live-strong'));
    }
  }
  for (const match of text.matchAll(LITERAL)) {
    if (match[1]) ranges.push(...delimitedRanges(match, 'cm-live-inline-code'));
  }
  return inDocumentOrder(ranges);
}

function hidden(from: number, to: number): LiveReplacement {
  return { type: 'replace', from, to, className: '', widget: '' };
}

/** What stands at the start of a line in place of its markers. */
export function liveReadableReplacementsForLine(text: string): LiveReplacement[] {
  const prefix = HEADING.exec(text) ?? QUOTE.exec(text);
  if (prefix) return [hidden(0, prefix[0].length)];
  const [item, indent = '', bullet] = LIST_ITEM.exec(text) ?? [];
  if (!item || !bullet) return [];
  const marker: LiveReplacement = {
    type: 'replace',
    from: indent.length,
    to: item.length,
    className: LIST_MARKER_CLASS,
    widget: bullet.endsWith('.') ? bullet : '•',
  };
  const heading = HEADING.exec(text.slice(item.length))?.[0];
  return heading ? [marker, hidden(item.length, item.length + heading.length)] : [marker];
}

/** Tells which ranges share nothing with some others, of which a line of data has thousands. */
function freeOf(others: readonly LiveInlineRange[]): (range: LiveInlineRange) => boolean {
  const sorted = others.toSorted((a, b) => a.from - b.from);
  let end = 0;
  /** How far each of them and those before it reach. */
  const ends = sorted.map(({ to }) => (end = Math.max(end, to)));
  return ({ from, to }) => {
    const count = firstWhere(sorted, (other) => other.from >= to);
    return (ends[count - 1] ?? 0) <= from;
  };
}

/** What a line shows: all of its text where it is edited, without the markers elsewhere. */
export function liveVisualRangesForLine(
  text: string,
  { isActiveLine }: { readonly isActiveLine: boolean },
): LiveVisualRange[] {
  const ranges = liveInlineRangesForLine(text);
  const asMark = (range: LiveInlineRange): LiveMark => ({ ...range, type: 'mark' });
  if (isActiveLine) return ranges.map(asMark);

  const readable = liveReadableReplacementsForLine(text);
  const replacements = [
    ...readable,
    ...ranges
      .filter(({ className }) => className.startsWith(MARKER))
      .filter(freeOf(readable))
      .map(({ from, to }) => hidden(from, to)),
  ];
  return inDocumentOrder([...replacements, ...ranges.filter(freeOf(replacements)).map(asMark)]);
}

/** A line of the frontmatter with a key and a value; a key alone is none. */
export function liveFrontmatterFieldForLine(text: string): LiveFrontmatterField | null {
  const [, key, gap = '', rest = ''] = FRONTMATTER_FIELD.exec(text) ?? [];
  if (!key) return null;
  return {
    from: 0,
    to: text.length,
    keyFrom: 0,
    keyTo: key.length,
    valueFrom: key.length + 1 + gap.length,
    valueTo: text.length,
    key,
    value: rest.trim(),
  };
}

export function liveFrontmatterFieldAtPosition(
  text: string,
  position: number,
): LiveFrontmatterField | null {
  const field = liveFrontmatterFieldForLine(text);
  return field && field.from <= position && position < field.to ? field : null;
}

export function liveFrontmatterRangesForLine(text: string): LiveInlineRange[] {
  const field = liveFrontmatterFieldForLine(text);
  if (!field) return [];
  const token = 'cm-live-frontmatter-token';
  const attributes = {
    'data-live-frontmatter': 'true',
    'data-live-frontmatter-key': field.key,
    'data-live-frontmatter-from': String(field.from),
    'data-live-frontmatter-to': String(field.to),
  };
  const { keyFrom, keyTo, valueFrom, valueTo } = field;
  return [
    { from: keyFrom, to: keyTo, className: `${token} cm-live-frontmatter-key`, attributes },
    { from: valueFrom, to: valueTo, className: `${token} cm-live-frontmatter-value`, attributes },
  ];
}
