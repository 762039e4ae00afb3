export const MDX_LITE_COMPONENT_NAMES = Object.freeze([
  'DataTable',
  'Timeline',
  'Chart',
  'DecisionBox',
  'MetricGrid',
  'FlowDiagram',
] as const);

export type MdxLiteAttributes = Readonly<Record<string, string>>;

export interface MdxLiteOpening {
  readonly name: string;
  readonly rawAttributes: string;
  readonly attributes: MdxLiteAttributes;
  readonly selfClosing: boolean;
  /** Index, in the list passed in, of the line that holds the ">". */
  readonly endIndex: number;
}

export interface MdxLiteComponentBlock {
  readonly component: string;
  readonly openingEndIndex: number;
  readonly endIndex: number;
  readonly rawAttributes: string;
  readonly attributes: MdxLiteAttributes;
  readonly selfClosing: boolean;
}

const MAX_OPENING_LINES = 100;
const MAX_OPENING_LENGTH = 32_768;

export const COMPONENT_START = new RegExp(`^\\s*<(${MDX_LITE_COMPONENT_NAMES.join('|')})(?!\\w)`);

// The look-behind lets a search begin only once in a run of name characters, so that a long run
// without "=" costs no more than its length.
const ATTRIBUTE = /(?<![\w-])[\d-]*([A-Za-z_][\w-]*)=(?:"([^"]*)"|'([^']*)'|([^\s"'>/]+))/g;

export function parseMdxLiteAttributes(rawAttributes = ''): MdxLiteAttributes {
  return Object.fromEntries(
    Array.from(rawAttributes.matchAll(ATTRIBUTE), ([, name = '', double, single, bare = '']) => [
      name,
      double ?? single ?? bare,
    ]),
  );
}

export function closesMdxLiteComponent(line: string, name: string): boolean {
  return line.trim() === `</${name}>`;
}

/**
 * The component tag that opens in the first of the lines. It may span lines, but nothing may follow
 * its ">". The lines are asked for one by one, since most tags end on their first.
 */
export function mdxLiteOpeningFrom(
  lineAt: (index: number) => string | undefined,
): MdxLiteOpening | null {
  const [start = '', name] = COMPONENT_START.exec(lineAt(0) ?? '') ?? [];
  if (name === undefined) return null;

  const tag: string[] = [];
  let length = -1;
  let quote = '';
  for (let endIndex = 0; endIndex < MAX_OPENING_LINES; endIndex += 1) {
    const line = lineAt(endIndex);
    if (line === undefined) return null;
    length += line.length + 1;
    if (length > MAX_OPENING_LENGTH) return null;
    const from = endIndex === 0 ? start.length : 0;
    for (let at = from; at < line.length; at += 1) {
      const character = line.charAt(at);
      if (quote !== '') {
        if (character === '\\') at += 1;
        else if (character === quote) quote = '';
      } else if (character === '"' || character === "'") {
        quote = character;
      } else if (character === '>') {
        if (line.slice(at + 1).trim() !== '') return null;
        const inner = [...tag, line.slice(from, at)].join('\n').trim();
        const selfClosing = inner.endsWith('/');
        const rawAttributes = selfClosing ? inner.slice(0, -1).trimEnd() : inner;
        const attributes = parseMdxLiteAttributes(rawAttributes);
        return { name, rawAttributes, attributes, selfClosing, endIndex };
      }
    }
    tag.push(line.slice(from));
  }
  return null;
}

export function mdxLiteComponentOpeningAtLines(
  lines: readonly string[],
  startIndex = 0,
): MdxLiteOpening | null {
  const opening = mdxLiteOpeningFrom((index) => lines[startIndex + index]);
  return opening && { ...opening, endIndex: startIndex + opening.endIndex };
}

/**
 * The whole component block that starts at a line. Who asks for many lines of one list passes the
 * same `unclosed` set: it keeps the names without a further closing line, so none is sought twice.
 */
export function mdxLiteComponentBlockAtLines(
  lines: readonly string[],
  startIndex = 0,
  unclosed = new Set<string>(),
): MdxLiteComponentBlock | null {
  const opening = mdxLiteComponentOpeningAtLines(lines, startIndex);
  if (!opening) return null;
  const { name: component, endIndex: openingEndIndex, ...tag } = opening;
  if (tag.selfClosing) return { component, openingEndIndex, endIndex: openingEndIndex, ...tag };
  if (unclosed.has(component)) return null;
  for (let endIndex = openingEndIndex + 1; endIndex < lines.length; endIndex += 1) {
    if (closesMdxLiteComponent(lines[endIndex] ?? '', component)) {
      return { component, openingEndIndex, endIndex, ...tag };
    }
  }
  unclosed.add(component);
  return null;
}
