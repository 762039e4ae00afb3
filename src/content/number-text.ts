/** The finite number that the whole text spells, blanks around it ignored. */
export function parseNumberText(text: string): number | undefined {
  const number = text.trim() === '' ? Number.NaN : Number(text);
  return Number.isFinite(number) ? number : undefined;
}
