import { escapeText } from '../html-escape.js';

/** An SVG element around markup; attribute values are escaped here. */
export function svgElement(
  name: string,
  attributes: Readonly<Record<string, string | number>>,
  ...content: readonly string[]
): string {
  const written = Object.entries(attributes).map(
    ([attribute, value]) => ` ${attribute}="${escapeText(String(value))}"`,
  );
  const tag = `${name}${written.join('')}`;
  return content.length === 0 ? `<${tag}/>` : `<${tag}>${content.join('')}</${name}>`;
}

/** A computed coordinate; one decimal is finer than any screen shows. */
export function coordinate(value: number): string {
  return value.toFixed(1);
}
