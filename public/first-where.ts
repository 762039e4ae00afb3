/**
 * The index of the first item for which a question is answered with yes, as it is for all behind it; their
 * number where there is none. It asks only some of them, however many there are.
 */
export function firstWhere<Item>(
  items: readonly Item[],
  isBehind: (item: Item) => boolean,
): number {
  let [start, end] = [0, items.length];
  while (start < end) {
    const middle = (start + end) >> 1;
    const item = items[middle];
    if (item !== undefined && isBehind(item)) end = middle;
    else start = middle + 1;
  }
  return start;
}
