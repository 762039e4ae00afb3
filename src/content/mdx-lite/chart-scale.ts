interface ValueRange {
  readonly min: number;
  readonly max: number;
  readonly step: number;
}

/** Removes what binary fractions add up to; adding 0 turns a negative zero into 0. */
function roundToDigits(value: number): number {
  return Number(value.toPrecision(12)) + 0;
}

/** The step nearest to the rough one that reads well on an axis. */
function niceTickStep(rough: number): number {
  if (!Number.isFinite(rough) || rough <= 0) return 1;
  const magnitude = 10 ** Math.floor(Math.log10(rough));
  const distance = (step: number): number => Math.abs(rough / magnitude - step);
  const nice = [1, 2, 2.5, 5, 10].reduce((best, step) =>
    distance(step) < distance(best) ? step : best,
  );
  return nice * magnitude;
}

/** The range of an axis: whole steps around the values, with room above them, and always with 0. */
export function valueRange(values: Iterable<number>): ValueRange {
  let lowest = 0;
  let highest: number | undefined;
  for (const value of values) {
    lowest = Math.min(lowest, value);
    highest = Math.max(highest ?? 0, value);
  }
  highest ??= 1;
  if (highest === lowest) return { min: 0, max: 1, step: 0.2 };
  const margin = 0.08 * (highest - lowest);
  const low = lowest < 0 ? lowest - margin : 0;
  const high = highest > 0 ? highest + margin : 0;
  const step = niceTickStep((high - low) / 5);
  return {
    min: roundToDigits(Math.floor(low / step) * step),
    max: roundToDigits(Math.ceil(high / step) * step),
    step,
  };
}

export function ticks({ min, max, step }: ValueRange): number[] {
  const count = Math.max(0, Math.round((max - min) / step));
  // Values near the largest number overflow the range; such an axis has no ticks.
  if (!Number.isFinite(count)) return [];
  return Array.from({ length: count + 1 }, (_, index) => roundToDigits(min + index * step));
}

/** A tick with as many decimals as its axis needs. */
export function formatAxisTick(tick: number, step: number): string {
  const exponent = Math.floor(Math.log10(step));
  const half = Math.abs(step / 10 ** exponent - 2.5) < 1e-9 ? 1 : 0;
  const decimals = Math.min(12, Math.max(0, half - exponent));
  return String(Number(tick.toFixed(decimals)));
}

/** With so many decimals at most; what is not 0 keeps its first digit, or small rates all read 0. */
export function roundTo(decimals: number, value: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale || Number(value.toPrecision(1));
}

export function formatNumber(value: number): string {
  return String(roundTo(Math.abs(value) >= 100 ? 0 : 1, value));
}
