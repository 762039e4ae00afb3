import { expect, test } from 'vitest';
import { createMemoryShell } from '../shell/memory.js';
import {
  createTelemetryActivityTracker,
  interactiveElapsedMilliseconds,
} from './activity-sampler.js';
import type { ActivityDuration } from './days.js';

const at = (idleSeconds: number) => ({
  foreground: true,
  interactive: idleSeconds < 300,
  idleSeconds,
});

test.each([
  [2, 2, 5000],
  [298, 303, 2000],
  [400, 1, 1000],
  [400, 405, 0],
  [Number.NaN, 2, 2000],
  [2, Number.NaN, 5000],
])('with %d seconds without input, then %d, %d of 5000 ms are work', (before, after, worked) => {
  expect(interactiveElapsedMilliseconds(at(before), at(after), 5000)).toBe(worked);
});

test('time counts for the state in which it was spent', () => {
  const shell = createMemoryShell({ folder: '/' });
  const window = shell.createWindow({ title: '', background: '', width: 800, height: 600 });
  const [shown] = shell.createdWindows;
  let time = 0;
  let now = new Date(2026, 0, 1, 23, 59, 58);
  const durations: ActivityDuration[] = [];
  const tracker = createTelemetryActivityTracker({
    shell,
    window,
    telemetry: { recordActivityDuration: (duration) => durations.push(duration) > 0 },
    mode: 'source',
    clock: () => time,
    now: () => now,
  });
  expect([tracker.start(), tracker.start()]).toEqual([true, false]);
  time = 2000;
  tracker.setMode('live');
  time = 7000;
  now = new Date(2026, 0, 2, 0, 0, 5);
  shown?.change({ focused: false }, 'blur');
  time = 9000;
  shown?.change({ focused: true }, 'focus');
  time = 10_000;
  shell.tell('lock');
  time = 20_000;
  shell.tell('unlock');
  time = 20_500;
  expect([tracker.stop(), tracker.stop()]).toEqual([true, false]);
  expect(
    durations.map(({ foregroundMs, mode, localDate }) => [foregroundMs, mode, localDate]),
  ).toEqual([
    [2000, 'source', '2026-01-01'],
    [5000, 'live', '2026-01-01'],
    [1000, 'live', '2026-01-02'],
    [500, 'live', '2026-01-02'],
  ]);
});
