function isObject(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null;
}

/** Whether a polled tree shows anything else than the one on the page, be it only the order. */
export function hasTreeChanged(previousTree: unknown, nextTree: unknown): boolean {
  if (previousTree === nextTree) return false;
  if (!isObject(previousTree) || !isObject(nextTree)) return true;
  const keys = Object.keys(previousTree);
  return (
    keys.length !== Object.keys(nextTree).length ||
    // Nearly all values are equal texts, tens of thousands in a large repository.
    keys.some(
      (key) =>
        previousTree[key] !== nextTree[key] && hasTreeChanged(previousTree[key], nextTree[key]),
    )
  );
}
