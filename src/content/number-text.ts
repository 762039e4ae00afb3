/** The finite number that a value is, or that its whole text spells, blanks around it ignored. */
export function readNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** More of them hold nothing but what a binary fraction adds. */
const MOST_DECIMALS = 15;

/** The decimals that a number is written with, or `known` if those are more. */
export function decimalsOf(value: number, known = 0): number {
  let decimals = known;
  while (decimals <= MOST_DECIMALS) {
    const scale = 10 ** decimals;
    if (Math.round(value * scale) / scale === value) return decimals;
    decimals += 1;
  }
  return decimals;
}

/** Removes what binary fractions add up to: a sum has no more decimals than its numbers. */
export function withDecimals(sum: number, decimals: number): number {
  return decimals > MOST_DECIMALS ? sum : Number(sum.toFixed(decimals));
}
