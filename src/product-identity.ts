export const CORVANE_PRODUCT_NAME = 'Corvane';
export const CORVANE_DEVELOPMENT_NAME = 'Corvane dev';
export const CORVANE_PRODUCT_SLUG = 'corvane';

/** Where shared links lead, and where updates and usage reports go unless a setting says otherwise. */
export const HOSTED_SERVICE_URL = 'https://corvane.example';

export const CORVANE_PROTOCOL = 'corvane';
/** The URL schemes of the product's two earlier names; links with them are still around. */
export const CORVANE_PALLISK_PROTOCOL = 'pallisk';
export const CORVANE_TESSEN_PROTOCOL = 'tessen';
export const CORVANE_LEGACY_PROTOCOL = CORVANE_TESSEN_PROTOCOL;
export const CORVANE_LEGACY_PROTOCOLS: readonly string[] = Object.freeze([
  CORVANE_PALLISK_PROTOCOL,
  CORVANE_TESSEN_PROTOCOL,
]);
export const CORVANE_SUPPORTED_PROTOCOLS: readonly string[] = Object.freeze([
  CORVANE_PROTOCOL,
  ...CORVANE_LEGACY_PROTOCOLS,
]);

export function isCorvaneProtocol(protocol: string | null | undefined): boolean {
  return CORVANE_SUPPORTED_PROTOCOLS.includes((protocol ?? '').replace(/:$/, '').toLowerCase());
}

export function isCorvaneLink(text: string): boolean {
  return URL.canParse(text) && isCorvaneProtocol(new URL(text).protocol);
}
