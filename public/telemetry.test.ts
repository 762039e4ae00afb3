import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  createRendererTelemetry,
  normalizeRendererTelemetryAction,
  recordTelemetryFeature,
} from './telemetry.js';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const deepLink = { kind: 'feature', featureId: 'navigation.deep_link' };

test.each([
  [{ kind: 'mode', mode: 'live' }, true],
  [{ kind: 'mode', mode: 'split' }, false],
  [{ kind: 'mode', mode: 'live', path: 'a.md' }, false],
  [{ kind: 'feature', featureId: 'github.open', dimensions: null }, true],
  [{ kind: 'feature', featureId: 'github.open' }, false],
  [{ kind: 'feature', featureId: 'constructor', dimensions: {} }, false],
  [{ kind: 'feature', featureId: 'github.open', dimensions: { result: 'maybe' } }, false],
  [{ kind: 'feature', featureId: 'github.open', dimensions: { path: 'a.md' } }, false],
  [
    { kind: 'feature', featureId: 'line_reference.copy', dimensions: { line_count_bucket: 1 } },
    false,
  ],
  [{ ...deepLink, dimensions: { result: 'error', failure_reason: 'fetch_failed' } }, true],
  [{ ...deepLink, dimensions: { result: 'cancel', failure_reason: 'fetch_failed' } }, false],
  [[], false],
])('the action %j may be counted: %s', (action, isAllowed) => {
  expect(normalizeRendererTelemetryAction(action) !== null).toBe(isAllowed);
});

test('dimensions come out in one order', () => {
  const dimensions = { result: 'success', action: 'add' };
  const action = { kind: 'feature', featureId: 'editing.frontmatter', dimensions };
  expect(JSON.stringify(normalizeRendererTelemetryAction(action))).toContain(
    '{"action":"add","result":"success"}',
  );
});

/** A queue whose batches are answered with the given statuses, then with 202. */
function telemetryWithAnswers(...statuses: readonly number[]) {
  const batches: unknown[][] = [];
  const telemetry = createRendererTelemetry({
    enabled: true,
    fetchFn: (_, request) => {
      const text = typeof request?.body === 'string' ? request.body : '';
      const { actions }: { actions: unknown[] } = JSON.parse(text);
      batches.push(actions);
      return Promise.resolve(new Response(null, { status: statuses[batches.length - 1] ?? 202 }));
    },
  });
  return { telemetry, batches };
}

test('the actions of a second travel together, at most fifty', async () => {
  const { telemetry, batches } = telemetryWithAnswers();
  telemetry.recordFeature('github.open', { result: 'success' });
  for (let count = 0; count < 59; count += 1) telemetry.recordFeature('navigation.file_search');
  await vi.advanceTimersByTimeAsync(999);
  expect(batches).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(batches.map((batch) => batch.length)).toEqual([50]);
  expect(JSON.stringify(batches)).not.toContain('github.open');
});

test('a change of mode goes out at once, with what waits', async () => {
  const { telemetry, batches } = telemetryWithAnswers();
  telemetry.recordFeature('navigation.file_search');
  telemetry.setMode('live');
  await vi.advanceTimersByTimeAsync(0);
  expect(batches[0]).toHaveLength(2);
  expect(await telemetry.flush()).toBe(false);
});

test('a batch is repeated after a fault of the server, but not when it was refused', async () => {
  const { telemetry, batches } = telemetryWithAnswers(503, 400);
  telemetry.recordFeature('navigation.file_search');
  expect(await telemetry.flush()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(batches).toHaveLength(2);
  expect(batches[1]).toEqual(batches[0]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(batches).toHaveLength(2);
});

test('without the desktop app nothing is counted', () => {
  expect(recordTelemetryFeature('navigation.file_search')).toBe(false);
});
