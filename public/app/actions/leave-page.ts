import { flushRendererTelemetry } from '../../telemetry.js';
import { fitsKeepalive, postJson } from '../core/requests.js';
import { persistWorkbenchSession } from '../core/session.js';
import { state } from '../core/state.js';
import { hasEarlyWords } from '../document/early-keys.js';
import { commitOpenCell } from '../editing/editor-host.js';
import { captureActiveDocumentLocation } from '../tabs/tab-state.js';
import { rememberPresentPlace } from './resume-place.js';
import { syncSourceToDisk, writeRequest } from './writing/save.js';

/** Writes at once, for a page that is about to go. */
export function flushWorkbenchSessionPreference(): void {
  captureActiveDocumentLocation();
  persistWorkbenchSession({ immediate: true });
}

/** Sends what the page has noted of its own use. */
export function flushPageMemory(): void {
  flushWorkbenchSessionPreference();
  void flushRendererTelemetry();
}

/**
 * The requests that bring the last words to the disk. Nobody can wait any more for a save that is
 * under way: one request is made for the file as it was before, one for the file as it will be.
 */
function lastWriteRequests() {
  const { unsavedText } = state;
  if (!unsavedText) return [];
  const request = writeRequest(unsavedText);
  const baseHash = unsavedText.sentHashes.at(-1);
  return baseHash ? [request, { ...request, baseHash }] : [request];
}

/** The browser asks before it closes a page whose text cannot be saved on the way out. */
export function handleBeforeUnload(event: BeforeUnloadEvent): void {
  if (state.hasEditingEnded) return;
  commitOpenCell();
  const { unsavedText } = state;
  // Words whose document is still on its way cannot be sent.
  if (hasEarlyWords()) event.preventDefault();
  if (!unsavedText || unsavedText.isGivenUp) return;
  if (!unsavedText.problem && fitsKeepalive(lastWriteRequests())) return;
  event.preventDefault();
  void syncSourceToDisk();
}

export function handlePageHide(): void {
  // Another server may have the port by now.
  if (state.hasEditingEnded) return;
  commitOpenCell();
  // The text goes first: the browser sends only so much for a page that has gone.
  const url = state.unsavedText?.url ?? '';
  for (const request of lastWriteRequests()) {
    postJson(url, request, { keepalive: true }).catch(() => undefined);
  }
  rememberPresentPlace();
  flushPageMemory();
}

/** Browsers throw hidden pages away without another word, and load them anew when they are looked at. */
export function handlePageHidden(): void {
  if (!document.hidden || state.hasEditingEnded) return;
  rememberPresentPlace();
  flushWorkbenchSessionPreference();
}
