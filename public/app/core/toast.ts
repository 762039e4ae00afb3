import { elements } from './elements.js';
import { state } from './state.js';

const TOAST_DURATION_MS = 7000;

/** Nobody misses a sign for less. */
const NOTICED_WAIT_MS = 300;

function hideCopyToast(): void {
  if (state.copyToastTimer !== null) clearTimeout(state.copyToastTimer);
  state.copyToastTimer = null;
  elements.copyToast.hidden = true;
}

/** Shows a short message for a while; a newer one replaces it at once. */
export function showCopyToast(message: string): void {
  const { copyToast } = elements;
  copyToast.textContent = message;
  copyToast.hidden = false;
  if (state.copyToastTimer !== null) clearTimeout(state.copyToastTimer);
  state.copyToastTimer = window.setTimeout(hideCopyToast, TOAST_DURATION_MS);
}

/** Says what somebody waits for, as long as they do. */
export async function showToastWhile<Result>(
  message: string,
  work: Promise<Result>,
): Promise<Result> {
  const timer = setTimeout(() => showCopyToast(message), NOTICED_WAIT_MS);
  try {
    return await work;
  } finally {
    clearTimeout(timer);
    if (elements.copyToast.textContent === message) hideCopyToast();
  }
}
