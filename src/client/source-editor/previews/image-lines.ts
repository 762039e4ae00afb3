import { escapeAttribute, unescapeMarkdown } from '../../../content/html-escape.js';
import {
  imageTagAttributes,
  normalizeImageAlign,
  normalizeImageCaption,
} from '../../../content/markdown/image-tag.js';
import type { ImageLineAction } from '../../../types/source-editor.js';

const IMAGE_WIDTH_STEPS = [320, 480, 640, 760, 960, 1200] as const;
const DEFAULT_IMAGE_WIDTH = 760;

const IMAGE_TAG = /^<img(?!\w)[^>]*>$/i;

/** An image alone, with its alternative text and its destination, in angle brackets or bare. */
const MARKDOWN_IMAGE = new RegExp(
  [
    /^!\[((?:\\.|[^\]\\])*)\]/,
    /\(\s*(?:<([^>]+)>|((?:\\.|[^\s()\\]|\([^\s()]*\))+))/,
    /(?:\s+(?:"[^"]*"|'[^']*'|\([^)]*\)))?\s*\)$/,
  ]
    .map(({ source }) => source)
    .join(''),
);

const DECIMAL_NUMBER = /^[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?$/i;

/** The attributes of a line's image tag, or what a Markdown image says in their place. */
export interface ImageLineAttributes {
  readonly src: string;
  readonly [name: string]: string | undefined;
}

/** Reads a line that holds an image and nothing else; null for any other line. */
export function imageLineAttributes(lineText: string): ImageLineAttributes | null {
  const text = lineText.trim();
  if (IMAGE_TAG.test(text)) {
    const attributes = imageTagAttributes(text);
    const src = attributes.get('src');
    return src ? { ...Object.fromEntries(attributes), src } : null;
  }
  const match = MARKDOWN_IMAGE.exec(text);
  if (!match) return null;
  const [, alt = '', bracketed, bare = ''] = match;
  return { src: unescapeMarkdown(bracketed ?? bare), alt: unescapeMarkdown(alt) };
}

/** A whole number of pixels within the limits; 0 for anything that is no number. */
function normalizeMeasure(value: string | number, minimum: number, maximum: number): number {
  const text = String(value).trim();
  if (!DECIMAL_NUMBER.test(text)) return 0;
  return Math.min(maximum, Math.max(minimum, Math.round(Number(text))));
}

export function normalizeImageWidth(value: string | number = ''): number {
  return normalizeMeasure(value, 80, 2000);
}

export function normalizeImageHeight(value: string | number = ''): number {
  return normalizeMeasure(value, 40, 2000);
}

function nextImageWidth(width: string | undefined, action: 'shrink' | 'grow'): number {
  const current = normalizeImageWidth(width) || DEFAULT_IMAGE_WIDTH;
  return action === 'shrink'
    ? (IMAGE_WIDTH_STEPS.findLast((step) => step < current) ?? 320)
    : (IMAGE_WIDTH_STEPS.find((step) => step > current) ?? 1200);
}

export function formatImageTag(attributes: ImageLineAttributes): string {
  const { src, alt = '', width, height } = attributes;
  const caption = normalizeImageCaption(attributes['data-caption']);
  const written = {
    src,
    alt,
    width: normalizeImageWidth(width) || DEFAULT_IMAGE_WIDTH,
    height: normalizeImageHeight(height) || null,
    'data-align': normalizeImageAlign(attributes['data-align']),
    'data-caption': caption || null,
  };
  const parts = Object.entries(written).flatMap(([name, value]) =>
    value === null ? [] : [`${name}="${escapeAttribute(String(value))}"`],
  );
  return `<img ${parts.join(' ')}>`;
}

function changedAttributes(
  { width }: ImageLineAttributes,
  action: ImageLineAction,
  caption: string,
): Readonly<Record<string, string>> {
  switch (action) {
    case 'align-left':
      return { 'data-align': 'left' };
    case 'align-center':
      return { 'data-align': 'center' };
    case 'shrink':
    case 'grow':
      return { width: String(nextImageWidth(width, action)) };
    case 'caption':
      return { 'data-caption': caption };
  }
}

/** The image line after an action of the image toolbar; empty when it is no image line. */
export function imageLineForAction(
  lineText: string,
  action: ImageLineAction,
  { caption = '' }: { readonly caption?: string } = {},
): string {
  const attributes = imageLineAttributes(lineText);
  if (!attributes) return '';
  // Without its indentation an image would fall out of its list item.
  const [indentation = ''] = /^\s*/.exec(lineText) ?? [];
  return (
    indentation +
    formatImageTag({ ...attributes, ...changedAttributes(attributes, action, caption) })
  );
}

export { normalizeImageAlign, normalizeImageCaption };
