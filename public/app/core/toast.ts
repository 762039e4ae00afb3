import { elements } from './elements.js';
import { state } from './state.js';

const TOAST_DURATION_MS = 7000;

/** Shows a short message for a while; a newer one replaces it at once. */
export function showCopyToast(message: string): void {
  const { copyToast } = elements;
  copyToast.textContent = message;
  copyToast.hidden = false;
  if (state.copyToastTimer !== null) clearTimeout(state.copyToastTimer);
  state.copyToastTimer = window.setTimeout(() => {
    copyToast.hidden = true;
    state.copyToastTimer = null;
  }, TOAST_DURATION_MS);
}
