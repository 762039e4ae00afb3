/** One measured goal. Results are ratios where they can be, since machines differ. */
export interface Benchmark {
  readonly name: string;
  readonly goal: string;
  measure(): Promise<{ readonly result: string; readonly ok: boolean }>;
}

/** The middle of several timings in milliseconds, after a few runs that warm the code up. */
export async function medianTime(run: () => unknown, times = 15): Promise<number> {
  const timings: number[] = [];
  for (let round = -3; round < times; round += 1) {
    const begin = performance.now();
    await run();
    if (round >= 0) timings.push(performance.now() - begin);
  }
  return timings.toSorted((one, other) => one - other)[Math.floor(times / 2)] ?? 0;
}
