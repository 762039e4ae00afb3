import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createUpdateCheckScheduler } from './check-schedule.js';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('updates are looked for at the start, each hour, and when the user comes back', async () => {
  const checkForUpdates = vi.fn(async () => 'current');
  const schedule = createUpdateCheckScheduler({ checkForUpdates });
  expect(await schedule.onActivate()).toBe('inactive');
  schedule.start();
  schedule.start();
  await vi.advanceTimersByTimeAsync(5000);
  expect(checkForUpdates).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(await schedule.onActivate()).toBe('throttled');
  await schedule.checkManually();
  await vi.advanceTimersByTimeAsync(21 * MINUTE);
  expect(await schedule.onResume()).toBe('current');
  expect(checkForUpdates).toHaveBeenCalledTimes(3);
  // The first hour is over 29 minutes after the last check.
  await vi.advanceTimersByTimeAsync(29 * MINUTE);
  expect(checkForUpdates).toHaveBeenCalledTimes(3);
  schedule.stop();
  await vi.advanceTimersByTimeAsync(120 * MINUTE);
  expect(checkForUpdates).toHaveBeenCalledTimes(3);
});

test('a failure is tried again once, then with the hourly check', async () => {
  const checkForUpdates = vi.fn(async () => 'error');
  const schedule = createUpdateCheckScheduler({ checkForUpdates });
  schedule.start();
  await vi.advanceTimersByTimeAsync(5000);
  expect(schedule.retrySoon()).toBe(false);
  await vi.advanceTimersByTimeAsync(50 * MINUTE);
  expect(await schedule.onActivate()).toBe('throttled');
  expect(checkForUpdates).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  expect(checkForUpdates).toHaveBeenCalledTimes(4);
});

test('updates are looked for also after the clock was set back', async () => {
  const checkForUpdates = vi.fn(async () => 'current');
  const schedule = createUpdateCheckScheduler({ checkForUpdates });
  schedule.start();
  await vi.advanceTimersByTimeAsync(5000);
  vi.setSystemTime(Date.now() - 24 * 60 * MINUTE);
  expect(await schedule.onResume()).toBe('current');
});
