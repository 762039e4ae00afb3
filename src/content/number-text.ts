/** The finite number that a value is, or that its whole text spells, blanks around it ignored. */
export function readNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** More of them hold nothing but what a binary fraction adds. */
const MOST_DECIMALS = 15;

/** With how many decimals the numbers among some values are written. */
export function mostDecimals(values: readonly unknown[]): number {
  let decimals = 0;
  let scale = 1;
  for (const value of values) {
    if (typeof value !== 'number') continue;
    while (decimals <= MOST_DECIMALS && Math.round(value * scale) / scale !== value) {
      decimals += 1;
      scale *= 10;
    }
  }
  return decimals;
}

/** Removes what binary fractions add up to: a sum has no more decimals than its numbers. */
export function withDecimals(sum: number, decimals: number): number {
  return decimals > MOST_DECIMALS ? sum : Number(sum.toFixed(decimals));
}
