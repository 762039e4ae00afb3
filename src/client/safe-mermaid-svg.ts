const words = (text: string): ReadonlySet<string> => new Set(text.trim().split(/\s+/));

/** What diagrams are drawn with, and what formats the texts of their labels. */
const ELEMENTS = words(`
  svg g defs desc title style switch symbol use a path polygon polyline circle ellipse rect line text
  tspan textPath foreignObject marker pattern mask clipPath linearGradient radialGradient stop filter
  feBlend feColorMatrix feComposite feDropShadow feFlood feGaussianBlur feMerge feMergeNode
  feMorphology feOffset
  div span p br hr b strong i em u s del ins strike code kbd samp pre tt var sub sup small big mark
  font abbr cite q blockquote center ruby rp rt ul ol li dl dt dd h1 h2 h3 h4 h5 h6
  table caption colgroup col thead tbody tfoot tr th td section article header footer
`);

const HTML_ATTRIBUTES = words(`
  style xmlns href dir color face size align valign width height border cellpadding cellspacing
  bgcolor colspan rowspan span start type display tabindex target rel
`);

const TEXT_ATTRIBUTE = /^(?:id|class|name|title|alt|lang|role|aria-.+|data-.+)$/;

const CSS_FUNCTIONS = words(`
  rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix light-dark
  calc min max clamp var not is where has nth-child nth-of-type cubic-bezier steps
  translate translatex translatey scale scalex scaley rotate skewx skewy matrix
  blur brightness contrast drop-shadow grayscale hue-rotate invert opacity saturate sepia
  linear-gradient radial-gradient conic-gradient repeating-linear-gradient repeating-radial-gradient
  circle ellipse inset path polygon
`);

/**
 * Refuses a drawing that could run a script, load anything from outside or send anything there. The
 * lists name what may stay, since there is always one more way to load something.
 */
export function safeMermaidSvg(value: string): string {
  const svg = value.trim();
  if (!/^<svg[\s>]/i.test(svg) || !isSelfContained(svg)) {
    throw new Error('Mermaid returned unsafe SVG.');
  }
  return svg;
}

/** Asks the parser that will also read the drawing in the page, so that labels may say anything. */
function isSelfContained(svg: string): boolean {
  const { body } = new DOMParser().parseFromString(svg, 'text/html');
  return Array.from(body.querySelectorAll('*')).every(
    (element) =>
      isKnownElement(element) &&
      (element.localName !== 'style' || isSafeCss(element.textContent)) &&
      Array.from(element.attributes).every((attribute) => isSafeAttribute(element, attribute)),
  );
}

function isKnownElement(element: Element): boolean {
  return element instanceof MathMLElement || ELEMENTS.has(element.localName);
}

function isSafeAttribute(element: Element, { name, value }: Attr): boolean {
  if (TEXT_ATTRIBUTE.test(name)) return true;
  if (/^on/i.test(name)) return false;
  if (element instanceof HTMLElement && !HTML_ATTRIBUTES.has(name)) return false;
  if (/(?:href|src)$/i.test(name)) return value === '' || value.startsWith('#');
  return isSafeCss(value);
}

/** An escape could spell any function; the only address that stays is one of the drawing itself. */
function isSafeCss(css: string): boolean {
  const withoutReferences = css.replace(/\burl\((["']?)#[^"')\\]*\1\)/gi, '');
  const functions = Array.from(withoutReferences.matchAll(/([\w-]+)\(/g), ([, name = '']) => name);
  return (
    !withoutReferences.includes('\\') &&
    !/@(?!keyframes\b|-webkit-keyframes\b|media\b)/i.test(withoutReferences) &&
    functions.every((name) => CSS_FUNCTIONS.has(name.toLowerCase()))
  );
}
