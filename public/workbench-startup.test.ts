import { expect, test } from 'vitest';
import { normalizeDocumentTabs, resolveActiveDocumentTabId } from './document-tabs.js';
import { completeWorkbenchStartup, restoreDocumentTabsForStartup } from './workbench-startup.js';

function loadingPage() {
  const shown = new Set(['is-workbench-loading', 'overlay']);
  const classList = {
    add: (name: string) => void shown.add(name),
    remove: (name: string) => void shown.delete(name),
  };
  const loadingElement = { remove: () => void shown.delete('overlay') };
  return { shown, root: { classList }, loadingElement };
}

test('the workbench shows at once, its overlay goes after two frames and the fade', () => {
  const { shown, ...page } = loadingPage();
  const steps: (() => void)[] = [];
  const delays: number[] = [];
  completeWorkbenchStartup({
    ...page,
    requestFrame: (callback) => steps.push(callback),
    scheduleTimeout: (callback, delayMs) => {
      steps.push(callback);
      delays.push(delayMs);
    },
  });
  for (const _ of ['first frame', 'second frame', 'fade']) {
    expect([...shown]).toEqual(['overlay', 'is-workbench-ready']);
    steps.shift()?.();
  }
  expect(delays).toEqual([140]);
  expect([...shown]).toEqual([]);
});

test('without frames the overlay goes at once', () => {
  const { shown, ...page } = loadingPage();
  completeWorkbenchStartup({ ...page, requestFrame: null });
  expect([...shown]).toEqual([]);
});

test('the tabs of the stored session are opened', () => {
  const applied: unknown[] = [];
  const restore = (session: { tabs: { path: string }[]; activeTabPath: string } | null) =>
    restoreDocumentTabsForStartup({
      session,
      normalizeTabs: normalizeDocumentTabs,
      resolveActiveTabId: resolveActiveDocumentTabId,
      applyTabState: (...state) => applied.push(state),
    });
  expect(restore(null)).toBe(false);
  expect(applied).toEqual([]);
  expect(restore({ tabs: [{ path: 'a.md' }, { path: 'b.md' }], activeTabPath: 'b.md' })).toBe(true);
  expect(applied).toMatchObject([[{ activeTabId: 'tab-2' }, { render: true }]]);
});
