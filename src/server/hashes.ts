import { createHash } from 'node:crypto';

/** SHA-256 in lower-case hexadecimal digits; a text counts as UTF-8. */
export function sha256(value: string | Uint8Array): string {
  return createHash('sha256').update(value).digest('hex');
}
