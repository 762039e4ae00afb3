import { expect, test } from 'vitest';
import type { RepositoryChange } from '../src/types/git.js';
import {
  automaticRemoteMergeDelayMs,
  automaticRemoteMergeFailureIsBlocking,
  automaticRemoteMergeShouldWaitForEditor,
  hasGitChangesChanged,
  remoteSyncCheckDue,
  remoteSyncDecision,
} from './git-sync-ui.js';

test.each([
  [undefined, 599_999, false],
  [undefined, 600_000, true],
  [5, 300_000, true],
  [7, 300_000, false],
  [5, Number.NaN, false],
])(
  'with an interval of %s minutes, a check is due after %d ms: %s',
  (intervalMinutes, age, due) => {
    const now = 1_800_000_000_000;
    const options = intervalMinutes === undefined ? {} : { intervalMinutes };
    expect(remoteSyncCheckDue({ ...options, lastAttemptAt: now - age, now })).toBe(due);
  },
);

test('the order and every part of the changes count', () => {
  const added: RepositoryChange = { path: 'a.md', status: 'added', rawStatus: 'A ' };
  const edited: RepositoryChange = { ...added, rawStatus: 'AM' };
  expect(hasGitChangesChanged([added, edited], [{ ...added }, { ...edited }])).toBe(false);
  expect(hasGitChangesChanged([added, edited], [edited, added])).toBe(true);
  expect(hasGitChangesChanged([added], [{ ...added, oldPath: 'b.md' }])).toBe(true);
  expect(hasGitChangesChanged(null, [])).toBe(false);
  expect(hasGitChangesChanged(null, [added])).toBe(true);
});

const incoming = { remote: { ok: true, behind: 2 }, canEdit: true };

test.each([
  [{ ...incoming, localChangeCount: 3 }, 'publish', '3', ['shouldAutoMerge', 'canRunPrimary']],
  [incoming, 'check', '↓', ['shouldAutoMerge', 'canRunPrimary']],
  [{ canEdit: true, remote: { ok: true, behind: 0 } }, 'check', '', ['canRunPrimary']],
  [{ canEdit: true, remote: { ok: true, ahead: 1 } }, 'publish', '↑', ['canRunPrimary']],
  [{ canEdit: true, remote: { ok: false, behind: 1 } }, 'check', '↓', ['canRunPrimary']],
  [{ ...incoming, canEdit: false }, 'check', '↓', []],
  [{ ...incoming, operation: 'check', autoMergeFailed: true }, 'check', '↓', ['showMergeRemote']],
  [
    { ...incoming, autoMergeBlocked: true },
    'check',
    '↓',
    ['showMergeRemote', 'canMergeRemote', 'canRunPrimary'],
  ],
  [
    { ...incoming, autoMergeDeferred: true },
    'check',
    '↓',
    ['shouldAutoMerge', 'showMergeRemote', 'canMergeRemote', 'canRunPrimary'],
  ],
] as const)('%j offers to %s', (state, primaryAction, badge, offered) => {
  const decision = remoteSyncDecision(state);
  expect(decision).toMatchObject({ primaryAction, badge });
  const flags = Object.entries(decision).filter(([, value]) => value === true);
  expect(flags.map(([name]) => name)).toEqual(offered);
});

test.each([
  [{ ok: true }, false],
  [{ ok: false, code: 'workspace_changed' }, false],
  [{ ok: false, code: 'conflict' }, true],
  [{ ok: false }, true],
  [null, true],
])('the answer %j stops automatic merges: %s', (answer, isBlocking) => {
  expect(automaticRemoteMergeFailureIsBlocking(answer)).toBe(isBlocking);
});

test.each([
  [{ editing: true, lastEditAt: 9000 }, 1500],
  [{ editing: true, lastEditAt: 7000 }, 0],
  [{ editing: true }, 0],
  [{ lastEditAt: 9000 }, 0],
])('with %j a merge waits %i ms', (state, delay) => {
  expect(automaticRemoteMergeDelayMs({ ...state, now: 10_000, idleMs: 2500 })).toBe(delay);
});

test.each([
  [{ editorFocused: true }, true],
  [{}, false],
  [{ applicationFocused: false }, true],
  [{ editorFocused: true, currentDocumentAffected: false }, false],
])('while an affected document is edited with %j, a merge waits: %s', (state, waits) => {
  const editing = { editing: true, currentDocumentAffected: true, ...state };
  expect(automaticRemoteMergeShouldWaitForEditor(editing)).toBe(waits);
});
