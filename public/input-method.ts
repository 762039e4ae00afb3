import type { KeyPress } from '../src/types/keyboard.js';

/** What browsers give as the code of a key that an input method took. */
const TAKEN_KEY = 229;

/**
 * Whether a key is for an input method, as the Enter that takes over a word: in Safari it comes after
 * the composition, and only its code tells.
 */
export function isForInputMethod({ isComposing = false, keyCode }: KeyPress): boolean {
  return isComposing || keyCode === TAKEN_KEY;
}
