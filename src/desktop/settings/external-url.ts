import { trimmedText } from '../../../public/json-value.js';

const EXTERNAL_PROTOCOLS: readonly string[] = ['https:', 'http:', 'mailto:'];

/** An address that may be opened outside of the app, in its normal form; empty for any other. */
export function normalizeExternalUrl(value: unknown): string {
  try {
    const { protocol, href } = new URL(trimmedText(value));
    return EXTERNAL_PROTOCOLS.includes(protocol) ? href : '';
  } catch {
    return '';
  }
}
