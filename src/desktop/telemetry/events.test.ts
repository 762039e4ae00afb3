import { expect, test } from 'vitest';
import { dailySummaryProperties } from './daily-summary.js';
import { localDateAtOffset, parseZonedTimestamp, shiftLocalDate, validLocalDate } from './dates.js';
import { newDay, summaryIdOf, withLaunch } from './days.js';
import { normalizeQueuedEvent } from './events.js';
import { normalizeUpdateProperties } from './update-properties.js';

const INSTALL_ID = '8c1f1c1e-6f5e-4e0a-9d7b-0123456789ab';
const app = {
  version: '2.0.0',
  build_id: 'build.7',
  channel: 'stable',
  platform: 'darwin',
  arch: 'arm64',
  os_version_major: '14',
};
const event = {
  schema_version: 1,
  event_id: 'ed3f2f0a-0f5c-4d54-8a55-0123456789ab',
  install_id: INSTALL_ID,
  event_name: 'tessen.installation.observed',
  occurred_at: '2026-01-01T00:30:00.000Z',
  local_date: '2025-12-31',
  timezone_offset_minutes: -60,
  app,
  properties: { reason: 'first_observed' },
};

const day = { ...withLaunch(newDay('2025-12-31', INSTALL_ID), 'manual'), revision: 1 };
const summary = { ...event, event_name: 'tessen.daily.summary' };
const summaryProperties = dailySummaryProperties(day, {});

const step = { state: 'check_started', trigger: 'manual', from_version: '2.0.0' };
const update = { ...event, event_name: 'tessen.update.state_changed' };
const lateStep = { ...step, to_version: '2.1.0' };

test.each<[string, object, boolean]>([
  ['whole', event, true],
  ['dated by UTC', { ...event, local_date: '2026-01-01' }, false],
  ['with one more key', { ...event, more: 1 }, false],
  ['of another channel', { ...event, app: { ...app, channel: 'beta' } }, false],
  ['from an impossible time zone', { ...event, timezone_offset_minutes: 841 }, false],
  [
    'one that names the machine',
    { ...event, properties: { reason: 'first_observed', device_name: 'anns-laptop' } },
    false,
  ],
  ['a summary', { ...summary, properties: summaryProperties }, true],
  [
    'a summary of another installation',
    { ...summary, properties: { ...summaryProperties, summary_id: summaryIdOf('x', 'y') } },
    false,
  ],
  [
    'a summary that does not add up',
    { ...summary, properties: { ...summaryProperties, launch_count: 2 } },
    false,
  ],
  [
    'a summary with half of its times',
    { ...summary, properties: { ...summaryProperties, mode_interactive_ms: undefined } },
    false,
  ],
  ['an update', { ...update, properties: step }, true],
  ['an update with too much', { ...update, properties: lateStep }, false],
  [
    'the same of an earlier version',
    { ...update, app: { ...app, version: '1.10.0-beta.1' }, properties: lateStep },
    true,
  ],
])('an event that is %s is sent or not', (_, stored, isSent) => {
  expect(normalizeQueuedEvent(stored) !== null).toBe(isSent);
});

test.each<[object, boolean]>([
  [{ state: 'failed', error_code: 'network', stage: 'check', to_version: null }, true],
  [{ state: 'failed', error_code: 'network', stage: 'download', to_version: null }, false],
  [{ state: 'failed', error_code: 'network', stage: 'check', from_version: '1.0.0' }, false],
  [{ state: 'current', to_version: '2.0.0' }, true],
  [{ state: 'available', to_version: '2.0.0' }, false],
  [{ state: 'available', to_version: '2.0.1-beta' }, true],
  [{ state: 'completed', from_version: '2.1.0', to_version: '2.0.0' }, true],
  [{ state: 'completed', from_version: '2.0.0', to_version: '2.0.0' }, false],
  [{ state: 'completed', from_version: '1.0.0', to_version: '1.1.0' }, false],
])('the update step %j of version 2.0.0 counts or not', (properties, counts) => {
  const whole = { trigger: 'automatic', from_version: '2.0.0', ...properties };
  const expected = counts ? whole : null;
  expect(normalizeUpdateProperties(whole, { appVersion: '2.0.0' })).toEqual(expected);
});

test('days and timestamps are real ones', () => {
  expect(['2024-02-29', '2023-02-29', '0000-01-01', '2026-1-1'].map(validLocalDate)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect(parseZonedTimestamp('2026-01-01T24:00:00Z')).toBeNull();
  expect(parseZonedTimestamp('2026-01-01T02:00:00.1239+02:00')).toBe(
    Date.parse('2026-01-01T00:00:00.123Z'),
  );
  expect(localDateAtOffset('2026-01-01T00:30:00Z', -60)).toBe('2025-12-31');
  expect(shiftLocalDate('2026-03-01', -29)).toBe('2026-01-31');
});
