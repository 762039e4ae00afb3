function isObject(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null;
}

/** Whether a polled tree shows anything else than the one on the page, be it only the order. */
export function hasTreeChanged(previousTree: unknown, nextTree: unknown): boolean {
  if (!isObject(previousTree) || !isObject(nextTree)) return previousTree !== nextTree;
  const keys = Object.keys(previousTree);
  return (
    keys.length !== Object.keys(nextTree).length ||
    keys.some((key) => hasTreeChanged(previousTree[key], nextTree[key]))
  );
}
