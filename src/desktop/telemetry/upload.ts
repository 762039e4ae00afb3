import type { TelemetryEvent } from './events.js';
import { type TelemetryStore, withDay, withPrunedDays } from './store.js';

const MAX_BATCH_EVENTS = 100;
const MAX_BATCH_BYTES = 65_536;
const FIRST_BACKOFF_MS = 30_000;
export const MAX_BACKOFF_MS = 6 * 60 * 60_000;

function bodyOf(events: readonly TelemetryEvent[]): string {
  return JSON.stringify({ events });
}

/** The first events, as many as one request may carry. Empty when the first one is too large. */
export function firstBatch(events: readonly TelemetryEvent[]): readonly TelemetryEvent[] {
  let size = Buffer.byteLength(bodyOf([]));
  const batch: TelemetryEvent[] = [];
  for (const event of events.slice(0, MAX_BATCH_EVENTS)) {
    size += Buffer.byteLength(JSON.stringify(event)) + (batch.length > 0 ? 1 : 0);
    if (size > MAX_BATCH_BYTES) break;
    batch.push(event);
  }
  return batch;
}

/** Whether the intake took the events within the time, which may be without end. */
export async function postTelemetryBatch({
  endpoint,
  events,
  timeLimit,
  fetchFn,
}: {
  readonly endpoint: string;
  readonly events: readonly TelemetryEvent[];
  readonly timeLimit: number;
  readonly fetchFn: typeof fetch;
}): Promise<boolean> {
  if (timeLimit <= 0) return false;
  try {
    const response = await fetchFn(endpoint, {
      method: 'POST',
      // What it leads to would be asked without the events, and say that all is well.
      redirect: 'error',
      headers: { 'Content-Type': 'application/json' },
      body: bodyOf(events),
      ...(Number.isFinite(timeLimit) && { signal: AbortSignal.timeout(Math.ceil(timeLimit)) }),
    });
    await response.body?.cancel();
    return response.ok;
  } catch {
    return false;
  }
}

export function withFailedUpload({ state, queue }: TelemetryStore, now: Date): TelemetryStore {
  const retryAttempt = queue.retryAttempt + 1;
  const delay = Math.min(MAX_BACKOFF_MS, FIRST_BACKOFF_MS * 2 ** Math.min(retryAttempt - 1, 10));
  const nextRetryAt = new Date(now.getTime() + delay).toISOString();
  return { state, queue: { ...queue, retryAttempt, nextRetryAt } };
}

/** Notes what the intake has of each day; an older summary that arrives later changes nothing. */
function markUploadedDailySummaries(
  store: TelemetryStore,
  batch: readonly TelemetryEvent[],
): TelemetryStore {
  return Object.values(store.state.days).reduce((current, day) => {
    const revisions = batch
      .filter(({ properties }) => properties.summary_id === day.summaryId)
      .map(({ properties }) => Number(properties.revision));
    const lastUploadedRevision = Math.max(day.lastUploadedRevision, ...revisions);
    return revisions.length > 0 ? withDay(current, { ...day, lastUploadedRevision }) : current;
  }, store);
}

export function withUploaded(
  store: TelemetryStore,
  batch: readonly TelemetryEvent[],
  today: string,
): TelemetryStore {
  const sent = new Set(batch.map(({ event_id: id }) => id));
  const { state, queue } = markUploadedDailySummaries(store, batch);
  const events = queue.events.filter(({ event_id: id }) => !sent.has(id));
  return withPrunedDays(
    { state, queue: { ...queue, events, retryAttempt: 0, nextRetryAt: '' } },
    today,
  );
}
