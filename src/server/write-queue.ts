// Two writes at once on one file would mix their texts, so writes to a path wait for each other.
const lastWrites = new Map<string, Promise<unknown>>();

/** Runs `write` after every earlier write to the same absolute path has ended. */
export async function queueWrite<Result>(
  absolutePath: string,
  write: () => Promise<Result>,
): Promise<Result> {
  const earlier = lastWrites.get(absolutePath);
  const current = (async () => {
    await earlier?.catch(() => undefined);
    return write();
  })();
  lastWrites.set(absolutePath, current);
  try {
    return await current;
  } finally {
    if (lastWrites.get(absolutePath) === current) lastWrites.delete(absolutePath);
  }
}
