import { unescapeAttribute } from '../html-escape.js';
import { truncateText } from '../truncate-text.js';

/** A name that begins inside another name is none; trying it would also take quadratic time. */
const ATTRIBUTE = /(?<![\w:.-])([A-Za-z_:][\w:.-]*)=(?:"([^"]*)"|'([^']*)'|([^\s"'>/]+))/g;

type ImageAlignment = 'left' | 'center';

/** The image tag that documents carry, as the editor and the upload of pictures write it. */
export interface DocumentImageTag {
  readonly src: string;
  readonly alt: string;
  readonly width: string;
  readonly height: string;
  readonly align: ImageAlignment;
  readonly caption: string;
}

function measure(value: string, minimum: number, maximum: number): string {
  const digits = value.trim();
  if (!/^\d{2,4}$/.test(digits)) return '';
  return String(Math.min(maximum, Math.max(minimum, Number(digits))));
}

/** A tag's attributes as texts, their names in lower case. */
export function imageTagAttributes(rawTag: string): ReadonlyMap<string, string> {
  const attributes = new Map<string, string>();
  for (const [, name = '', ...values] of rawTag.matchAll(ATTRIBUTE)) {
    const value = values.find((candidate) => candidate !== undefined) ?? '';
    attributes.set(name.toLowerCase(), unescapeAttribute(value));
  }
  return attributes;
}

export function normalizeImageAlign(value = ''): ImageAlignment {
  return value.trim().toLowerCase() === 'center' ? 'center' : 'left';
}

export function normalizeImageCaption(value = ''): string {
  return truncateText(value.trim().replace(/\s+/g, ' '), 240);
}

export function readDocumentImageTag(rawTag: string): DocumentImageTag {
  const attributes = imageTagAttributes(rawTag);
  const attribute = (name: string) => attributes.get(name) ?? '';
  return {
    src: attribute('src').trim(),
    alt: attribute('alt'),
    width: measure(attribute('width'), 80, 2000),
    height: measure(attribute('height'), 40, 2000),
    align: normalizeImageAlign(attribute('data-align')),
    caption: normalizeImageCaption(attribute('data-caption')),
  };
}
