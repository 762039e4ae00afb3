import { type FSWatcher, watch } from 'node:fs';

/** One save may cause several notifications. */
const SETTLE_MS = 40;
const MISSING_FILE_RETRY_MS = 1000;

/** Calls back after each change of a file, once it has settled; the answer ends this. */
export function watchFile(absolutePath: string, onChange: () => void): () => void {
  let watcher: FSWatcher | undefined;
  let timer: NodeJS.Timeout | undefined;
  let wasMissing = false;

  function settleIn(delay: number): void {
    clearTimeout(timer);
    timer = setTimeout(settle, delay);
  }

  function settle(): void {
    const isThere = follow();
    if (isThere || !wasMissing) onChange();
    wasMissing = !isThere;
  }

  /** Anew after each change: a file moved into place is another one, of which a watcher hears nothing. */
  function follow(): boolean {
    watcher?.close();
    try {
      watcher = watch(absolutePath, { persistent: false }, () => settleIn(SETTLE_MS));
      watcher.on('error', () => settleIn(MISSING_FILE_RETRY_MS));
      return true;
    } catch {
      settleIn(MISSING_FILE_RETRY_MS);
      return false;
    }
  }

  follow();
  return () => {
    clearTimeout(timer);
    watcher?.close();
  };
}
