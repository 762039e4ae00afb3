import { isRecord, trimmedText } from '../../../../public/json-value.js';
import { normalizeExternalUrl } from '../external-url.js';

type Tone = 'ok' | 'warning' | 'error';

export interface StatusRow {
  readonly label: string;
  readonly value: string;
  readonly tone: Tone | null;
  /** Empty for a value that leads nowhere. */
  readonly url: string;
}

const TONES: Readonly<Record<string, Tone>> = {
  ok: 'ok',
  success: 'ok',
  ready: 'ok',
  warn: 'warning',
  warning: 'warning',
  error: 'error',
  failed: 'error',
  blocked: 'error',
};

function firstText(...candidates: readonly unknown[]): string {
  return candidates.map(trimmedText).find(Boolean) ?? '';
}

/** "defaultBranch" and "default-branch" read "Default Branch" and "Default branch". */
function readableLabel(key: string): string {
  const words = key.replace(/([a-z])([A-Z])/g, '$1 $2').replace(/[-_]+/g, ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

function statusRow(key: string, item: unknown): StatusRow {
  if (!isRecord(item)) {
    return { label: readableLabel(key), value: trimmedText(item), tone: null, url: '' };
  }
  const { label, title, name, message, value, detail, status, url } = item;
  // An empty message says nothing; only without one does the state speak for itself.
  const state = message === undefined ? status : '';
  return {
    label: firstText(label, title, name, key),
    value: firstText(message, value, detail, state),
    tone: TONES[trimmedText(status).toLowerCase()] ?? null,
    url: normalizeExternalUrl(url),
  };
}

/** The rows of a block, which comes as a list or as a record. */
export function statusRows(block: unknown): readonly StatusRow[] {
  const items: readonly (readonly [string, unknown])[] = Array.isArray(block)
    ? block.map((item: unknown, index) => [String(index + 1), item] as const)
    : Object.entries(isRecord(block) ? block : {});
  return items
    .map(([key, item]) => statusRow(key, item))
    .filter(({ label, value }) => label && value);
}
