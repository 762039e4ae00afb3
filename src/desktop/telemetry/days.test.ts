import { expect, test } from 'vitest';
import { newDay, type TelemetryDay, withActivity, withFeature } from './days.js';
import { readDay } from './stored-days.js';

const HOUR = 3_600_000;
const day = newDay('2026-01-01', 'installation-0001');

function worked(start: TelemetryDay | null, ...times: readonly (readonly [string, number])[]) {
  return times.reduce<TelemetryDay | null>((current, [mode, time]) => {
    if (mode !== 'preview' && mode !== 'source' && mode !== 'live') return null;
    return current && withActivity(current, { foregroundMs: time, interactiveMs: time, mode });
  }, start);
}

test.each([
  [
    [
      ['preview', 59_999],
      ['source', 60_001],
    ],
    2,
    { preview: 1, source: 1, live: 0 },
  ],
  [
    [
      ['preview', 90_000],
      ['live', 90_000],
    ],
    3,
    { preview: 1, source: 0, live: 2 },
  ],
] as const)('the minutes of %j add up', (times, activeMinutes, modeMinutes) => {
  expect(worked(day, ...times)).toMatchObject({ activeMinutes, modeMinutes });
});

test('a day holds two days of time', () => {
  const almost = worked(day, ['live', 30 * HOUR], ['live', 20 * HOUR]);
  expect(almost?.foregroundExposureMs).toBe(48 * HOUR);
  expect(worked(almost, ['live', 1])).toBeNull();
});

test('a stored day that does not add up goes on in whole minutes', () => {
  const stored = { ...day, interactiveActiveMs: 5, activeMinutes: 7, later: 'kept' };
  const read = readDay(stored, '2026-01-01', 'installation-0001');
  expect(read).toMatchObject({
    activityDurationContract: '',
    interactiveActiveMs: 0,
    later: 'kept',
  });
  expect(worked(read, ['source', 40_000], ['source', 40_000])).toMatchObject({
    activeMinutes: 8,
    legacyInteractiveRemainderMs: 20_000,
  });
});

test('a day counts a hundred different uses, and those as often as they come', () => {
  const use = (index: number) =>
    ({
      kind: 'feature',
      featureId: 'git.sync',
      dimensions: { index: String(index) },
    }) as const;
  const full = Array.from({ length: 100 }, (_, index) => index).reduce<TelemetryDay>(
    (current, index) => withFeature(current, use(index)) ?? current,
    day,
  );
  expect(withFeature(full, use(100))).toBeNull();
  expect(withFeature(full, use(99))?.featureCounters['git.sync:{"index":"99"}']?.count).toBe(2);
});
