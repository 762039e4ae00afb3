/**
 * Lets those who ask at one time share one run, begun with what the first of them asks. Nobody gets
 * a run that began earlier: it may have missed the very change they ask about.
 */
export function shareRuns<Question extends readonly unknown[], Answer>(
  run: (...question: Question) => Promise<Answer>,
): (...question: Question) => Promise<Answer> {
  let latest: Promise<unknown> = Promise.resolve();
  let waiting: Promise<Answer> | null = null;
  return (...question) => {
    if (!waiting) {
      const begin = (): Promise<Answer> => {
        waiting = null;
        return run(...question);
      };
      waiting = latest.then(begin, begin);
      latest = waiting;
    }
    return waiting;
  };
}
