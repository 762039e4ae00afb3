import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from '../shell/types.js';

const TIME_LIMIT_MS = 5000;

/**
 * Calls a function that is given as a text in the page, and answers what it answers. Values reach it
 * as JSON, so that none of them can be taken for code. Rejects when the page does not answer in time:
 * one that has loaded nothing yet never does.
 */
export async function runInPage(
  page: Page,
  functionText: string,
  values: readonly unknown[] = [],
  { timeoutMs = TIME_LIMIT_MS }: { readonly timeoutMs?: number } = {},
): Promise<unknown> {
  const answered = new AbortController();
  const timeLimit = wait(timeoutMs, undefined, { signal: answered.signal }).then(() => {
    throw new Error('The page did not answer in time.');
  });
  try {
    const script = `(${functionText})(...${JSON.stringify(values)})`;
    return await Promise.race([page.run(script), timeLimit]);
  } finally {
    answered.abort();
  }
}
