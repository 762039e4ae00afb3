import { escapeText } from '../html-escape.js';

/** An SVG element around markup; attribute values are escaped here. */
export function svgElement(
  name: string,
  attributes: Readonly<Record<string, string | number>>,
  ...content: readonly string[]
): string {
  let tag = name;
  for (const [attribute, value] of Object.entries(attributes)) {
    tag += ` ${attribute}="${typeof value === 'number' ? value : escapeText(value)}"`;
  }
  return content.length === 0 ? `<${tag}/>` : `<${tag}>${content.join('')}</${name}>`;
}

/** A computed coordinate; one decimal is finer than any screen shows. */
export function coordinate(value: number): string {
  return value.toFixed(1);
}
