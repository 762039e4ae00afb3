/** More readers gain nothing, and a system allows only so many open files. */
const READERS = 24;

/** Reads something for each item, several at a time, and answers in the order of the items. */
export async function readAll<Item, Result>(
  items: readonly Item[],
  read: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  const waiting = items.entries();
  const reader = async () => {
    for (const [index, item] of waiting) results[index] = await read(item);
  };
  await Promise.all(Array.from({ length: READERS }, reader));
  return results;
}
