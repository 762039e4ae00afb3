import { topLevelPositions } from './top-level-positions.js';

export interface MarkdownTableColor {
  readonly name: 'green' | 'red' | 'orange' | 'blue' | 'gray';
  readonly value: string;
}

export const MARKDOWN_TABLE_TEXT_COLORS: readonly MarkdownTableColor[] = Object.freeze([
  { name: 'green', value: '#16a34a' },
  { name: 'red', value: '#dc2626' },
  { name: 'orange', value: '#d97706' },
  { name: 'blue', value: '#2563eb' },
  { name: 'gray', value: '#64748b' },
]);

export const MARKDOWN_TABLE_HIGHLIGHT_COLORS: readonly MarkdownTableColor[] = Object.freeze(
  MARKDOWN_TABLE_TEXT_COLORS.map(({ name, value }) => ({ name, value: `${value}33` })),
);

/** The one inline HTML form that a table cell may carry: a span with palette colours. */
export interface TableStyleSpan {
  readonly color: string | null;
  readonly backgroundColor: string | null;
  readonly content: string;
  readonly length: number;
  readonly source: string;
}

function paletteValue(palette: readonly MarkdownTableColor[], value: string): string | null {
  const wanted = value.trim().toLowerCase();
  return palette.some((color) => color.value === wanted) ? wanted : null;
}

export function normalizeMarkdownTableTextColor(value = ''): string | null {
  return paletteValue(MARKDOWN_TABLE_TEXT_COLORS, value);
}

export function normalizeMarkdownTableHighlightColor(value = ''): string | null {
  return paletteValue(MARKDOWN_TABLE_HIGHLIGHT_COLORS, value);
}

function paletteColors(style: string): Pick<TableStyleSpan, 'color' | 'backgroundColor'> | null {
  const declarations = style.split(';').filter((declaration) => declaration.trim() !== '');
  if (declarations.length === 0 || declarations.length > 2) return null;
  let color: string | null = null;
  let backgroundColor: string | null = null;
  for (const declaration of declarations) {
    const [, property = '', value = ''] =
      /^(color|background-color)\s*:\s*(#[0-9a-f]{6,8})$/i.exec(declaration.trim()) ?? [];
    if (property.toLowerCase() === 'color' && color === null) {
      color = normalizeMarkdownTableTextColor(value);
      if (color === null) return null;
    } else if (property.toLowerCase() === 'background-color' && backgroundColor === null) {
      backgroundColor = normalizeMarkdownTableHighlightColor(value);
      if (backgroundColor === null) return null;
    } else {
      return null;
    }
  }
  return { color, backgroundColor };
}

/**
 * Reads the style spans of one text by their positions. It remembers the closing tag that it found
 * last: thousands of unclosed spans then cost one search, not one each.
 */
export function styleSpanReader(source: string): (position: number) => TableStyleSpan | null {
  const opening = /<span\s+style=(["'])([^"'\n]*)\1\s*>/iy;
  const closing = /<\/span>|\n|$/gi;
  let sought = -1;
  let found = { tag: '', at: -1 };

  return (position) => {
    opening.lastIndex = position;
    const [tag, , style = ''] = opening.exec(source) ?? [];
    const colors = tag === undefined ? null : paletteColors(style);
    if (tag === undefined || !colors) return null;
    const start = position + tag.length;
    if (start < sought || start > found.at) {
      closing.lastIndex = sought = start;
      const match = closing.exec(source);
      found = { tag: match?.[0].trim() ?? '', at: match?.index ?? source.length };
    }
    if (found.tag === '') return null;
    const content = source.slice(start, found.at);
    const span = source.slice(position, found.at + found.tag.length);
    return { ...colors, content, length: span.length, source: span };
  };
}

/** The style span that begins at the first character of the text. */
export function controlledTableStyleSpanAt(source = ''): TableStyleSpan | null {
  return styleSpanReader(source)(0);
}

export function controlledTextColorSpanAt(source = ''): TableStyleSpan | null {
  const span = controlledTableStyleSpanAt(source);
  return span?.color ? span : null;
}

/** The text with its style spans replaced by what they hold. */
export function withoutStyleSpans(text: string): string {
  const spanAt = styleSpanReader(text);
  let plain = '';
  let copied = 0;
  for (const position of topLevelPositions(text, '<')) {
    const span = position < copied ? null : spanAt(position);
    if (!span) continue;
    plain += text.slice(copied, position) + span.content;
    copied = position + span.length;
  }
  return plain + text.slice(copied);
}
