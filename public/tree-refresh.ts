/** Whether a polled tree shows anything else than the one on the page. */
export function hasTreeChanged(previousTree: unknown, nextTree: unknown): boolean {
  return JSON.stringify(previousTree) !== JSON.stringify(nextTree);
}
