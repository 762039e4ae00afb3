import { expect, test } from 'vitest';
import {
  addAgentContextItem,
  agentContextItemLabel,
  agentContextLineCount,
  agentContextLinesIn,
  agentContextScopeKey,
  createAgentContextItem,
  formatAgentContextMarkdown,
  normalizeAgentContextItems,
  readAgentContextItems,
  removeAgentContextItem,
  writeAgentContextItems,
} from './agent-context.js';
import { sourceLinesFromMarkdown } from './line-selection.js';

const plan = {
  repoId: 'notes',
  repoName: ' Notes ',
  worktreeId: 'w1',
  branch: 'main',
  path: ' Archive/plan.md',
  selectedLines: [9, 4, 3, 5, 3, -1, 1.5],
  sourceLines: [
    { number: 3, text: '# Plan' },
    { number: 4, text: '' },
    { number: 5, text: '  indented' },
    { number: 7, text: 'not selected' },
  ],
};

function storage() {
  const values = new Map<string, string>();
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
  };
}

test('an item holds each selected line with its text', () => {
  const item = createAgentContextItem({ ...plan, selectedLines: new Set(plan.selectedLines) });
  expect(item).toMatchObject({ id: ' Archive/plan.md:3,4,5,9', repoName: 'Notes', revision: '' });
  expect(item?.sourceLines.map(({ text }) => text)).toEqual(['# Plan', '', '  indented', '']);
  expect(createAgentContextItem({ ...plan, path: ' ' })).toBeNull();
  expect(createAgentContextItem({ ...plan, selectedLines: [0] })).toBeNull();
});

test('the same lines are refreshed in their place', () => {
  const other = { ...plan, path: 'notes/Plan.MDX', selectedLines: [12] };
  const items = normalizeAgentContextItems([plan, other, null, { path: 'a.md' }]);
  const changed = createAgentContextItem({ ...plan, branch: 'draft' });
  const refreshed = addAgentContextItem(items, changed);
  expect(refreshed.map(({ branch, path }) => `${branch} ${path}`)).toEqual([
    'draft  Archive/plan.md',
    'main notes/Plan.MDX',
  ]);
  expect(refreshed.map(agentContextItemLabel)).toEqual(['plan · L3–5,L9', 'Plan · L12']);
  expect(agentContextLineCount(refreshed)).toBe(5);
  expect(removeAgentContextItem(refreshed, 'notes/Plan.MDX:12')).toHaveLength(1);
});

test('the basket is exported with the origin of its first item', () => {
  const other = { path: 'a.md', branch: 'draft', selectedLines: [1], sourceLines: [] };
  expect(formatAgentContextMarkdown(normalizeAgentContextItems([plan, other]))).toBe(
    `# Agent Context

Repository: Notes
Worktree: w1
Branch: main

> 3 | # Plan
> 4 |
> 5 |   indented
> 9 |

Source:  Archive/plan.md:L3-L5,L9

> 1 |

Source: a.md:L1

`,
  );
  expect(formatAgentContextMarkdown([])).toBe('');
});

test('each worktree has a stored basket of its own', () => {
  const scopeKey = agentContextScopeKey({ repoId: ' my notes:1 ' });
  expect(scopeKey).toBe('tessen-agent-context-v1:my%20notes%3A1:my%20notes%3A1');
  expect(agentContextScopeKey({ repoId: ' ', worktreeId: 'w1' })).toBe('');

  const target = storage();
  const items = normalizeAgentContextItems([plan]);
  expect(writeAgentContextItems({ storage: target, scopeKey, items })).toBe(true);
  expect(readAgentContextItems({ storage: target, scopeKey })).toEqual(items);
  expect(readAgentContextItems({ storage: target, scopeKey: 'other' })).toEqual([]);
  target.setItem(scopeKey, 'not JSON');
  expect(readAgentContextItems({ storage: target, scopeKey })).toEqual([]);
});

test('storage that refuses leaves the basket to the page', () => {
  const refuse = () => {
    throw new Error('full');
  };
  const closed = { getItem: refuse, setItem: refuse };
  expect(writeAgentContextItems({ storage: closed, scopeKey: 'a', items: [] })).toBe(false);
  expect(readAgentContextItems({ storage: closed, scopeKey: 'a' })).toEqual([]);
  expect(writeAgentContextItems({ storage: null, scopeKey: 'a', items: [] })).toBe(false);
});

test('the lines of an item are found where they stand now', () => {
  const lines = (text: string) => sourceLinesFromMarkdown(text);
  const linesOf = (selectedLines: readonly number[], before: string, now: string) => {
    const item = createAgentContextItem({ ...plan, selectedLines, sourceLines: lines(before) });
    return item && agentContextLinesIn(item, lines(now));
  };
  const found = ['a\nb', 'b\n\na\nb', 'a\nB', 'a'].map((now) => linesOf([2], 'a\nb', now));
  expect(found).toEqual([[2], [1], [2], []]);
  expect(linesOf([1, 2, 3], 'one\n\ntwo', 'new\n\nOne\n\ntwo')).toEqual([3, 4, 5]);
  expect(linesOf([1, 2, 3], 'gone\none\ntwo', 'one\ntwo\nnew')).toEqual([1, 2]);
});
