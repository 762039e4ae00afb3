import { isWrappedIn, withEscapedMarks, withoutMark } from './emphasis-marks.js';
import {
  controlledTableStyleSpanAt,
  normalizeMarkdownTableHighlightColor,
  normalizeMarkdownTableTextColor,
  withoutStyleSpans,
} from './style-span.js';

interface CellStyle {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly strikethrough: boolean;
  /** A value of the text palette. */
  readonly color: string | null;
  /** A value of the highlight palette. */
  readonly backgroundColor: string | null;
}

/** A cell's text and what the Markdown around it says about its looks. */
export interface MarkdownTableCellFormat extends CellStyle {
  readonly content: string;
}

/** What to change; an absent, null or empty colour clears it. */
export interface MarkdownTableFormatPatch {
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly strikethrough?: boolean;
  readonly color?: string | null | undefined;
  readonly backgroundColor?: string | null | undefined;
}

const READ_MARKS = [
  ['**', 'bold'],
  ['__', 'bold'],
  ['~~', 'strikethrough'],
  ['_', 'italic'],
  ['*', 'italic'],
] as const;

/** From the inside out. */
const WRITTEN_MARKS = [
  ['~~', 'strikethrough'],
  ['_', 'italic'],
  ['**', 'bold'],
] as const;

export function parseMarkdownTableCellFormat(content = ''): MarkdownTableCellFormat {
  let text = content;
  let style: CellStyle = {
    bold: false,
    italic: false,
    strikethrough: false,
    color: null,
    backgroundColor: null,
  };
  while (text !== '') {
    const span = controlledTableStyleSpanAt(text);
    if (span && span.length === text.length && span.content !== '') {
      style = {
        ...style,
        color: span.color ?? style.color,
        backgroundColor: span.backgroundColor ?? style.backgroundColor,
      };
      text = span.content;
      continue;
    }
    const layer = READ_MARKS.find(([mark]) => isWrappedIn(text, mark));
    if (!layer) break;
    const [mark, property] = layer;
    style = { ...style, [property]: true };
    text = text.slice(mark.length, -mark.length);
  }
  return { ...style, content: text };
}

/** The patch with its colours as palette values, or null when a member is not valid. */
function normalizePatch(patch: MarkdownTableFormatPatch): Partial<CellStyle> | null {
  const members = Object.entries(patch);
  if (members.length === 0) return null;
  const normalized: { -readonly [Name in keyof CellStyle]?: CellStyle[Name] } = {};
  for (const [name, value] of members) {
    switch (name) {
      case 'bold':
      case 'italic':
      case 'strikethrough':
        if (typeof value !== 'boolean') return null;
        normalized[name] = value;
        break;
      case 'color':
      case 'backgroundColor': {
        const normalize =
          name === 'color' ? normalizeMarkdownTableTextColor : normalizeMarkdownTableHighlightColor;
        const color = value ? normalize(String(value)) : null;
        if (value && color === null) return null;
        normalized[name] = color;
        break;
      }
      default:
        return null;
    }
  }
  return normalized;
}

function wrapInSpan(text: string, { color, backgroundColor }: Partial<CellStyle>): string {
  if (!color && !backgroundColor) return text;
  const plain = withoutStyleSpans(text);
  // The first closing tag ends a span, so a text that holds one cannot be coloured.
  if (plain === '' || /<\/span>/i.test(plain)) return plain;
  const declarations = [
    ...(color ? [`color: ${color};`] : []),
    ...(backgroundColor ? [`background-color: ${backgroundColor};`] : []),
  ];
  return `<span style="${declarations.join(' ')}">${plain}</span>`;
}

/** The cell text for a format, or null when the format is not valid. */
export function serializeMarkdownTableCellFormat(format: MarkdownTableCellFormat): string | null {
  const { content, ...given } = format;
  const style = normalizePatch(given);
  if (!style || /[\r\n]/.test(content)) return null;

  const marks = WRITTEN_MARKS.filter(([, property]) => style[property]).map(([mark]) => mark);
  const plain = marks.reduce(withEscapedMarks, marks.reduce(withoutMark, content));
  const text = wrapInSpan(plain, style);
  return text === '' ? '' : marks.reduce((inner, mark) => mark + inner + mark, text);
}

export function formatMarkdownTableCellContent(
  content: string,
  patch: MarkdownTableFormatPatch,
): string | null {
  const change = normalizePatch(patch);
  if (!change) return null;
  const format = parseMarkdownTableCellFormat(content);
  // What is taken from a cell is taken from each of its words.
  const cleared = READ_MARKS.filter(([, property]) => change[property] === false);
  const text = cleared.reduce((rest, [mark]) => withoutMark(rest, mark), format.content);
  const isWithoutColors = change.color === null && change.backgroundColor === null;
  return serializeMarkdownTableCellFormat({
    ...format,
    ...change,
    content: isWithoutColors ? withoutStyleSpans(text) : text,
  });
}

export function colorMarkdownTableCellContent(
  content: string,
  color?: string | null,
): string | null {
  return formatMarkdownTableCellContent(content, { color });
}
