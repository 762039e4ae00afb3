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

/** How many times as long one run takes as another, and how many milliseconds longer. */
export interface TimeRatio {
  readonly ratio: number;
  readonly difference: number;
  readonly text: string;
}

export function timeRatio(time: number, baselineTime: number): TimeRatio {
  const ratio = time / baselineTime;
  return {
    ratio,
    difference: time - baselineTime,
    text: `${ratio.toFixed(2)} times (${time.toFixed(1)} ms against ${baselineTime.toFixed(1)} ms)`,
  };
}

const ROUNDS = 25;
/** Enough runs in a row that each timing holds its share of garbage collection. */
const RUNS_IN_ROUND = 8;

/**
 * Compares two runs by turns and takes the fastest round of each: what other programs do on the
 * machine meanwhile hits both alike, or neither.
 */
export function compareTimes(run: () => unknown, baseline: () => unknown): TimeRatio {
  const fastest = [run, baseline].map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const [index, measured] of [run, baseline].entries()) {
      const begin = performance.now();
      for (let repeat = 0; repeat < RUNS_IN_ROUND; repeat += 1) measured();
      const time = (performance.now() - begin) / RUNS_IN_ROUND;
      fastest[index] = Math.min(fastest[index] ?? time, time);
    }
  }
  const [time = 0, baselineTime = 0] = fastest;
  return timeRatio(time, baselineTime);
}

async function elapsed(run: () => unknown): Promise<number> {
  const begin = performance.now();
  await run();
  return performance.now() - begin;
}

/** Compares runs of which each can happen only once, or that are long, with a baseline by turns. */
export async function compareRuns(
  runs: readonly (() => unknown)[],
  baseline: () => unknown,
): Promise<TimeRatio> {
  const times: number[] = [];
  const baselineTimes: number[] = [];
  for (const run of runs) {
    times.push(await elapsed(run));
    baselineTimes.push(await elapsed(baseline));
  }
  return timeRatio(Math.min(...times), Math.min(...baselineTimes));
}
