const SETTLED_AFTER_MS = 10_000;

/**
 * To be told whenever the process of a page has ended, which leaves an empty window: loads the page
 * again. One that ends anew at once is left alone, or it would go on for ever.
 */
export function reloadAfterCrash(load: () => unknown): () => void {
  let lastCrash = Number.NEGATIVE_INFINITY;
  return () => {
    const now = performance.now();
    if (now - lastCrash > SETTLED_AFTER_MS) load();
    lastCrash = now;
  };
}
