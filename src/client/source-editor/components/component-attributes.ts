import { mdxLiteComponentOpeningAtLines } from '../../../content/mdx-lite/syntax.js';

/** New values by name, in the order in which they are written; null removes an attribute. */
export type AttributeUpdates = Readonly<Record<string, string | null>>;

const QUOTED = String.raw`"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'`;

/** Finds an attribute; quoted texts are matched too, so that none is found inside of one. */
function attributePattern(name: string): RegExp {
  const value = String.raw`(?:${QUOTED}|[^\s"'/>][^\s/>]*)`;
  return new RegExp(
    String.raw`([^\S\n]*)(?<=^|\s)${name}[^\S\n]*=[^\S\n]*${value}|${QUOTED}`,
    'gms',
  );
}

function withoutStretch(text: string, from: number, to: number): string {
  const [before, after] = [text.slice(0, from), text.slice(to)];
  const isLineLeftBlank = /(?:^|\n)[^\S\n]*$/.test(before) && /^[^\S\n]*\n/.test(after);
  return isLineLeftBlank
    ? before.slice(0, before.lastIndexOf('\n') + 1) + after.slice(after.indexOf('\n') + 1)
    : before + after;
}

function withNewAttribute(tag: string, attribute: string): string {
  const lines = tag.split('\n');
  const last = lines.pop() ?? '';
  if (lines.length === 0 || !/^\s*\/?>\s*$/.test(last)) {
    return [...lines, last.replace(/\s*\/?>\s*$/, (end) => ` ${attribute}${end}`)].join('\n');
  }
  const indentation = [...lines.slice(1), last].map((line) => /^\s*/.exec(line)?.[0]).find(Boolean);
  return [...lines, (indentation ?? '  ') + attribute, last].join('\n');
}

function updateMdxLiteComponentAttribute(
  source: string,
  name: string,
  value: string | null,
): string {
  if (!/^[A-Za-z_][\w-]*$/.test(name) || /["\r\n]/.test(value ?? '')) return source;
  const lines = source.split(/\r?\n/);
  const opening = mdxLiteComponentOpeningAtLines(lines);
  if (!opening) return source;
  const tag = lines.slice(0, opening.endIndex + 1).join('\n');
  const rest = lines.slice(opening.endIndex + 1);

  const attribute = `${name}="${value}"`;
  const found = [...tag.matchAll(attributePattern(name))].find(([, gap]) => gap !== undefined);
  if (!found && value === null) return source;
  let updated = withNewAttribute(tag, attribute);
  if (found) {
    const [whole, gap = ''] = found;
    const [from, to] = [found.index, found.index + whole.length];
    updated =
      value === null
        ? withoutStretch(tag, from, to)
        : tag.slice(0, from) + gap + attribute + tag.slice(to);
  }
  return [updated, ...rest].join('\n');
}

/** Rewrites attributes in the opening tag of a component; what it cannot read stays as it is. */
export function updateMdxLiteComponentAttributes(
  source: string,
  updates: AttributeUpdates,
): string {
  return Object.entries(updates).reduce(
    (text, [name, value]) => updateMdxLiteComponentAttribute(text, name, value),
    source,
  );
}
