/** A drawing whose texts need no more room. */
export const WIDTH = 880;
export const HEIGHT = 360;

/** The edges that all charts share. */
export const PLOT = { left: 58, top: 46, bottom: 296, height: 250 } as const;

/** The letters of names and of numbers, in pixels; the style sheet has the same. */
export const NAME_SIZE = 14;
export const NUMBER_SIZE = 12;
/** How much wider bold letters are. */
export const BOLD = 1.07;

/**
 * In relation to its height. A chart is drawn before anybody knows the reader's typeface, so each letter
 * counts as in the widest of the usual ones.
 */
function characterWidth(character: string): number {
  if (/[\s.,:;|'!/()[\]ijlIftr-]/.test(character)) return 0.45;
  if (character > '\u00FF' || /[mwMW@%]/.test(character)) return 1;
  return /[\p{Lu}#&+<=>~]/u.test(character) ? 0.8 : 0.65;
}

export function textWidth(text: string, size: number): number {
  let width = 0;
  for (const character of text) width += characterWidth(character) * size;
  return width;
}

/** The text, or as much of it as there is room for. */
export function fittingText(text: string, size: number, room: number): string {
  if (textWidth(text, size) <= room) return text;
  let width = size;
  let end = 0;
  for (const character of text) {
    width += characterWidth(character) * size;
    if (width > room) break;
    end += character.length;
  }
  return `${text.slice(0, end).trimEnd()}…`;
}
