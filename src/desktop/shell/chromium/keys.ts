import type { KeyInput } from '../types.js';

const PHYSICAL_KEYS: Readonly<Record<string, string>> = {
  ',': 'Comma',
  '?': 'Slash',
  '/': 'Slash',
  '[': 'BracketLeft',
  ']': 'BracketRight',
};

function physicalKey(key: string): string {
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  return /^\d$/.test(key) ? `Digit${key}` : (PHYSICAL_KEYS[key] ?? key);
}

/** Reads a key with its modifiers, as in "Control+Shift+?". */
export function readKeys(text: string): KeyInput {
  const modifiers = text.split('+');
  const key = modifiers.pop() ?? '';
  const holds = (name: string) => modifiers.includes(name);
  return {
    type: 'keyDown',
    key,
    code: physicalKey(key),
    meta: holds('Meta'),
    control: holds('Control'),
    shift: holds('Shift'),
    alt: holds('Alt'),
  };
}

/** The bits of Chromium's own protocol. */
export function modifierBits({ alt, control, meta, shift }: KeyInput): number {
  return Number(alt) + 2 * Number(control) + 4 * Number(meta) + 8 * Number(shift);
}
