import { persistWorkbenchSession } from '../core/session.js';
import { captureActiveDocumentLocation } from '../tabs/tab-state.js';

/** Writes at once, for a page that is about to go. */
export function flushWorkbenchSessionPreference(): void {
  captureActiveDocumentLocation();
  persistWorkbenchSession({ immediate: true });
}
