// What lies over the page takes its keys. So it comes when somebody asks for it, or else when nobody
// writes.
import { delay } from './delay.js';
import { elements, previewPane, windowToolbar } from './elements.js';
import { setInert } from './focus.js';
import { state } from './state.js';

/** When a key last went into any text, as `performance.now` tells it. */
let lastTextKeyAt = 0;

/** How long somebody has to pause before the page does anything to them by itself. */
export const AUTOMATIC_REMOTE_MERGE_IDLE_MS = 2500;

const LOOK_INTERVAL_MS = 100;

const TAB_STOPS =
  ':is(button, input, select, textarea, [tabindex="0"]):not(:disabled, [tabindex="-1"])';

/** The dialog that lies over the page, and over the others. */
function uppermostCover(): HTMLElement | undefined {
  const { appDialog, gitSyncPanel, repositoryPanel } = elements;
  return [repositoryPanel, appDialog, gitSyncPanel].find(({ hidden }) => !hidden);
}

/** Whether a dialog lies over the page. What is behind it hears of no key, wherever the focus is. */
export function isPageCovered(): boolean {
  return uppermostCover() !== undefined;
}

/** Behind the last button of a dialog comes its first: outside of it, Escape would do nothing. */
export function keepTabInCover(event: KeyboardEvent): void {
  const cover = uppermostCover();
  if (event.key !== 'Tab' || !cover || state.openMenu) return;
  const stops = [...cover.querySelectorAll<HTMLElement>(TAB_STOPS)].filter((stop) =>
    stop.checkVisibility(),
  );
  const position = stops.findIndex((stop) => stop === document.activeElement);
  if (position >= 0 && stops[position + (event.shiftKey ? -1 : 1)]) return;
  event.preventDefault();
  stops.at(event.shiftKey ? -1 : 0)?.focus();
}

/** While one of the dialogs is open the Tab key stays in it. */
export function updatePageInert(): void {
  const { sidebarResizer, workspaceSidebar } = elements;
  const isInert = isPageCovered();
  for (const region of [windowToolbar, workspaceSidebar, sidebarResizer, previewPane]) {
    setInert(region, isInert);
  }
}

/** Keys write there. */
export function isTextTarget(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false;
  return target.isContentEditable || target.matches('input, textarea');
}

/** Takes down that somebody writes, in whatever field. Commands are no writing. */
export function noteTextKey({ target, ctrlKey, metaKey }: KeyboardEvent): void {
  if (!ctrlKey && !metaKey && isTextTarget(target)) lastTextKeyAt = performance.now();
}

/**
 * Waits for the moment at which something may open that answers a press of `askedAt`: at once, unless
 * a dialog is open or somebody has begun to write since. Answers whether it still comes as the answer
 * to that press. What comes later must do nothing when the next letters go into it.
 */
export async function untilNobodyIsDisturbed(askedAt: number): Promise<boolean> {
  let hasWaited = false;
  const isWriting = () =>
    lastTextKeyAt > askedAt && performance.now() - lastTextKeyAt < AUTOMATIC_REMOTE_MERGE_IDLE_MS;
  while (isPageCovered() || state.openMenu || isWriting()) {
    hasWaited = true;
    await delay(LOOK_INTERVAL_MS);
  }
  return !hasWaited && lastTextKeyAt <= askedAt;
}
