import { expect, test } from 'vitest';
import { formatRemoteSyncTime, remoteRecordAfter, UNKNOWN_REMOTE } from './remote-record.js';

test('an answer replaces what it tells, and an old error', () => {
  const offline = remoteRecordAfter(UNKNOWN_REMOTE, { ok: false, error: 'offline' });
  expect(offline).toMatchObject({ ok: false, state: 'unavailable', error: 'offline' });
  const behind = remoteRecordAfter(offline, {
    ok: true,
    state: 'remote_ahead',
    behind: 2,
    remoteCommit: 'abc',
  });
  expect(behind).toMatchObject({ ok: true, state: 'remote_ahead', behind: 2, error: '' });
  const failedMerge = remoteRecordAfter(behind, { ok: false, remoteOk: true, behind: 3 });
  expect(failedMerge).toMatchObject({ ok: true, behind: 3, remoteCommit: 'abc' });
});

test('a time of today has no date', () => {
  const now = new Date(2026, 2, 5, 18, 0);
  const format = (time: Date) => formatRemoteSyncTime(time.toISOString(), 'en', now);
  expect(format(new Date(2026, 2, 5, 9, 7))).toBe('09:07 AM');
  expect(format(new Date(2026, 2, 4, 9, 7))).toContain('Mar 4');
  expect(formatRemoteSyncTime('', 'en', now)).toBe('');
});
