import { runInPage } from '../pages/run-in-page.js';
import type { Page } from '../shell/types.js';

const READY_FUNCTION = `(timeoutMs) => new Promise((resolve) => {
  const { classList } = document.documentElement;
  const isReady = () => !classList.contains('is-workbench-loading');
  if (isReady()) return resolve(true);
  const observer = new MutationObserver(() => isReady() && finish(true));
  const timer = setTimeout(() => finish(false), timeoutMs);
  const finish = (answer) => {
    observer.disconnect();
    clearTimeout(timer);
    resolve(answer);
  };
  observer.observe(document.documentElement, { attributeFilter: ['class'] });
})`;

/** Waits until the workbench has its first content; answers whether that came in time. */
export async function waitForWorkbenchReady(page: Page, timeoutMs = 15_000): Promise<boolean> {
  return runInPage(page, READY_FUNCTION, [timeoutMs], { timeoutMs: timeoutMs + 1000 }).then(
    (isReady) => isReady === true,
    () => false,
  );
}
