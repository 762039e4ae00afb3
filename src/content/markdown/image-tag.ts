const REFERENCES: Readonly<Record<string, string>> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
};

/** A name that begins inside another name is none; trying it would also take quadratic time. */
const ATTRIBUTE = /(?<![\w:.-])([A-Za-z_:][\w:.-]*)=(?:"([^"]*)"|'([^']*)'|([^\s"'>/]+))/g;

export type ImageAlignment = 'left' | 'center';

/** The image tag that documents carry, as the editor and the upload of pictures write it. */
export interface DocumentImageTag {
  readonly src: string;
  readonly alt: string;
  readonly width: string;
  readonly height: string;
  readonly align: ImageAlignment;
  readonly caption: string;
}

function decodeReferences(value: string): string {
  return value.replace(
    /&(?:amp|lt|gt|quot|#39);/g,
    (reference) => REFERENCES[reference] ?? reference,
  );
}

function measure(value: string, minimum: number, maximum: number): string {
  const digits = value.trim();
  if (!/^\d{2,4}$/.test(digits)) return '';
  return String(Math.min(maximum, Math.max(minimum, Number(digits))));
}

export function readDocumentImageTag(rawTag: string): DocumentImageTag {
  const attributes = new Map<string, string>();
  for (const [, name = '', ...values] of rawTag.matchAll(ATTRIBUTE)) {
    const value = values.find((candidate) => candidate !== undefined) ?? '';
    attributes.set(name.toLowerCase(), decodeReferences(value));
  }
  const attribute = (name: string) => attributes.get(name) ?? '';
  return {
    src: attribute('src').trim(),
    alt: attribute('alt'),
    width: measure(attribute('width'), 80, 2000),
    height: measure(attribute('height'), 40, 2000),
    align: attribute('data-align').trim().toLowerCase() === 'center' ? 'center' : 'left',
    caption: attribute('data-caption').trim().replace(/\s+/g, ' ').slice(0, 240),
  };
}
