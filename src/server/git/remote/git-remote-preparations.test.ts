import { expect, test, vi } from 'vitest';
import {
  createRemoteMergePreparationStore,
  type RemoteMergePreparation,
} from './git-remote-preparations.js';

const repo = { id: 'notes', root: '/src/notes', branch: 'main' };

function preparation(cleanup = vi.fn(async () => {})) {
  const head = 'a'.repeat(40);
  const prepared: RemoteMergePreparation = {
    kind: 'clean',
    repoId: repo.id,
    repoRoot: repo.root,
    branch: repo.branch,
    remote: {
      ok: true,
      repo: repo.id,
      branch: repo.branch,
      checkedAt: '2025-01-02T03:04:05.000Z',
      head,
      remoteCommit: 'b'.repeat(40),
      remoteRef: 'refs/remotes/origin/main',
      ahead: 0,
      behind: 1,
      state: 'remote_ahead',
      localChangeCount: 0,
      incomingFiles: ['a.md'],
      incomingCount: 1,
    },
    baseline: { head, fingerprint: '' },
    changedFiles: [],
    cleanup,
  };
  return { prepared, cleanup };
}

test('a preparation is handed out once, and only for its repository and branch', async () => {
  const store = createRemoteMergePreparationStore();
  const { prepared, cleanup } = preparation();
  const token = store.put(prepared);
  expect(token).toMatch(/^[0-9a-f]{48}$/);
  expect(store.take(token, { ...repo, branch: 'other' })).toBeNull();
  expect(store.take(token, repo)).toBe(prepared);
  expect(store.take(token, repo)).toBeNull();
  expect(await store.cancel(token)).toBe(false);
  expect(cleanup).not.toHaveBeenCalled();
});

test('a cancelled preparation, and all that are left at the end, are cleaned up', async () => {
  const store = createRemoteMergePreparationStore();
  const [cancelled, left] = [preparation(), preparation()];
  const token = store.put(cancelled.prepared);
  store.put(left.prepared);
  expect(await store.cancel(token)).toBe(true);
  expect(cancelled.cleanup).toHaveBeenCalledOnce();
  expect(left.cleanup).not.toHaveBeenCalled();
  await store.dispose();
  expect(left.cleanup).toHaveBeenCalledOnce();
});

test.each([
  [undefined, 60_000],
  [0, 60_000],
  [Number.NaN, 60_000],
  [-5, 1],
  [250, 250],
])('with a lifetime of %s a preparation is cleaned up after %i ms', async (ttlMs, delay) => {
  vi.useFakeTimers();
  try {
    const store = createRemoteMergePreparationStore(ttlMs === undefined ? {} : { ttlMs });
    const { prepared, cleanup } = preparation();
    const token = store.put(prepared);
    vi.advanceTimersByTime(delay - 1);
    expect(cleanup).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(cleanup).toHaveBeenCalledOnce();
    expect(store.take(token, repo)).toBeNull();
  } finally {
    vi.useRealTimers();
  }
});
