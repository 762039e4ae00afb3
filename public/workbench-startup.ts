import type { WorkbenchSession } from '../src/types/workbench-session.js';
import type {
  DocumentTab,
  normalizeDocumentTabs,
  resolveActiveDocumentTabId,
} from './document-tabs.js';

/** A little longer than the overlay takes to fade. */
const OVERLAY_REMOVAL_DELAY_MS = 140;

interface LoadingState {
  readonly root: { readonly classList: Pick<DOMTokenList, 'add' | 'remove'> };
  readonly loadingElement: Pick<Element, 'remove'> | null;
  readonly requestFrame?: ((callback: () => void) => unknown) | null;
  readonly scheduleTimeout?: ((callback: () => void, delayMs: number) => unknown) | null;
}

export function completeWorkbenchStartup({
  root,
  loadingElement,
  requestFrame = globalThis.requestAnimationFrame,
  scheduleTimeout = globalThis.setTimeout,
}: LoadingState): void {
  // At once: the desktop shell keeps its window hidden until this class is gone, and a hidden page
  // gets no frames.
  root.classList.remove('is-workbench-loading');
  root.classList.add('is-workbench-ready');

  const removeOverlay = () => {
    loadingElement?.remove();
    root.classList.remove('is-workbench-ready');
  };
  if (!requestFrame || !scheduleTimeout) {
    removeOverlay();
    return;
  }
  requestFrame(() => {
    requestFrame(() => {
      scheduleTimeout(removeOverlay, OVERLAY_REMOVAL_DELAY_MS);
    });
  });
}

interface TabRestoration {
  readonly session: WorkbenchSession | null;
  readonly normalizeTabs: typeof normalizeDocumentTabs;
  readonly resolveActiveTabId: typeof resolveActiveDocumentTabId;
  readonly applyTabState: (
    state: { readonly tabs: readonly DocumentTab[]; readonly activeTabId: string },
    options: { readonly render: boolean },
  ) => void;
}

/** Answers whether there was a session to restore. */
export function restoreDocumentTabsForStartup({
  session,
  normalizeTabs,
  resolveActiveTabId,
  applyTabState,
}: TabRestoration): boolean {
  if (!session) return false;
  const tabs = normalizeTabs(session.tabs);
  const activeTabId = resolveActiveTabId({
    tabs,
    activeTabId: session.activeTabId,
    activePath: session.activeTabPath,
  });
  applyTabState({ tabs, activeTabId }, { render: true });
  return true;
}
