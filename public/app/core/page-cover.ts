// What lies over the page takes its keys. So it comes when somebody asks for it, or else when nobody
// writes.
import { delay } from './delay.js';
import { elements, previewPane, windowToolbar } from './elements.js';
import { state } from './state.js';

/** How long somebody has to pause before the page does anything to them by itself. */
export const AUTOMATIC_REMOTE_MERGE_IDLE_MS = 2500;

const LOOK_INTERVAL_MS = 100;

/** Whether a dialog lies over the page. What is behind it hears of no key, wherever the focus is. */
export function isPageCovered(): boolean {
  const { appDialog, gitSyncPanel, repositoryPanel } = elements;
  return [appDialog, gitSyncPanel, repositoryPanel].some(({ hidden }) => !hidden);
}

/** While one of the dialogs is open the Tab key stays in it. */
export function updatePageInert(): void {
  const { sidebarResizer, workspaceSidebar } = elements;
  const isInert = isPageCovered();
  for (const region of [windowToolbar, workspaceSidebar, sidebarResizer, previewPane]) {
    region.inert = isInert;
  }
}

/** Takes down that somebody writes, in whatever field. Commands are no writing. */
export function noteTextKey({ target, ctrlKey, metaKey }: KeyboardEvent): void {
  if (ctrlKey || metaKey || !(target instanceof HTMLElement)) return;
  const isText = target.isContentEditable || target.matches('input, textarea');
  if (isText) state.lastTextKeyAt = performance.now();
}

/**
 * Waits for the moment at which something may open that answers a press of `askedAt`: at once, unless
 * a dialog is open or somebody has begun to write since. Answers whether it still comes as the answer
 * to that press. What comes later must do nothing when the next letters go into it.
 */
export async function untilNobodyIsDisturbed(askedAt: number): Promise<boolean> {
  let hasWaited = false;
  const isWriting = () =>
    state.lastTextKeyAt > askedAt &&
    performance.now() - state.lastTextKeyAt < AUTOMATIC_REMOTE_MERGE_IDLE_MS;
  while (isPageCovered() || state.openMenu || isWriting()) {
    hasWaited = true;
    await delay(LOOK_INTERVAL_MS);
  }
  return !hasWaited && state.lastTextKeyAt <= askedAt;
}
