import { createHmac } from 'node:crypto';
import { isRecord } from '../../../public/json-value.js';
import { dailySummaryProperties } from './daily-summary.js';
import {
  localDateFor,
  parseZonedTimestamp,
  shiftLocalDate,
  validDateString,
  validLocalDate,
} from './dates.js';
import { newDay, type TelemetryDay, withRepository } from './days.js';
import {
  createEvent,
  normalizeQueuedEvent,
  TELEMETRY_SCHEMA_VERSION,
  type TelemetryAppInfo,
  type TelemetryEvent,
  type TelemetryEventName,
} from './events.js';
import { isRepositoryKey, readDay } from './stored-days.js';
import {
  boundedString,
  type Fields,
  nonNegativeInteger,
  readMap,
  validUuidLike,
} from './values.js';

const MAX_EVENT_AGE_MS = 30 * 24 * 60 * 60_000;
const MAX_QUEUE_BYTES = 1_048_576;
const DAYS_KEPT = 30;

export interface TelemetryState {
  readonly schemaVersion: typeof TELEMETRY_SCHEMA_VERSION;
  readonly installId: string;
  readonly createdAt: string;
  /** Empty until the installation was told of. */
  readonly observedAt: string;
  readonly lastSeenVersion: string;
  /** Always empty: earlier versions kept the name of the machine here. */
  readonly lastDeviceName: '';
  /** Keys the hashes of repositories, so that nobody else can tell which ones they are. */
  readonly repoSecret: string;
  readonly days: Readonly<Record<string, TelemetryDay>>;
  readonly repositoryLastUsed: Readonly<Record<string, string>>;
}

export interface TelemetryQueue {
  readonly schemaVersion: typeof TELEMETRY_SCHEMA_VERSION;
  readonly events: readonly TelemetryEvent[];
  /** Uploads that failed since the last one that did not. */
  readonly retryAttempt: number;
  readonly nextRetryAt: string;
}

/** All that the client remembers. Every change makes a new one, so a write under way is never touched. */
export interface TelemetryStore {
  readonly state: TelemetryState;
  readonly queue: TelemetryQueue;
}

/** Where a change takes its time, its ids and the running program from. */
export interface TelemetryContext {
  readonly app: TelemetryAppInfo;
  readonly now: () => Date;
  readonly randomUUID: () => string;
  readonly randomSecret: () => string;
}

/** Reads what the files held; whatever is no good is made anew or left out. */
export function readStore(
  state: unknown,
  queue: unknown,
  context: TelemetryContext,
): TelemetryStore {
  const { installId: storedId, ...stored }: Fields = isRecord(state) ? state : {};
  const installId = validUuidLike(storedId) ? storedId : context.randomUUID();
  const now = context.now();
  return {
    state: {
      schemaVersion: TELEMETRY_SCHEMA_VERSION,
      installId,
      createdAt: validDateString(stored.createdAt) ? stored.createdAt : now.toISOString(),
      observedAt: validDateString(stored.observedAt) ? stored.observedAt : '',
      lastSeenVersion: boundedString(stored.lastSeenVersion, 40),
      lastDeviceName: '',
      repoSecret: boundedString(stored.repoSecret, 256) || context.randomSecret(),
      days: readMap(stored.days, (day, date) =>
        validLocalDate(date) && isRecord(day) ? readDay(day, date, installId) : undefined,
      ),
      repositoryLastUsed: readMap(stored.repositoryLastUsed, (date, key) =>
        isRepositoryKey(key) && validLocalDate(date) ? date : undefined,
      ),
    },
    queue: readQueue(queue, now),
  };
}

function readQueue(queue: unknown, now: Date): TelemetryQueue {
  const stored = isRecord(queue) ? queue : {};
  const events: readonly unknown[] = Array.isArray(stored.events) ? stored.events : [];
  return {
    schemaVersion: TELEMETRY_SCHEMA_VERSION,
    events: sendableEvents(events, now),
    retryAttempt: nonNegativeInteger(stored.retryAttempt),
    nextRetryAt: validDateString(stored.nextRetryAt) ? stored.nextRetryAt : '',
  };
}

function sendableEvents(events: readonly unknown[], now: Date): TelemetryEvent[] {
  const oldest = now.getTime() - MAX_EVENT_AGE_MS;
  return events.flatMap((stored) => {
    const event = normalizeQueuedEvent(stored);
    return event && (parseZonedTimestamp(event.occurred_at) ?? 0) >= oldest ? [event] : [];
  });
}

function isSummaryOf({ event_name: name, properties }: TelemetryEvent, summaryId: unknown) {
  return name === 'tessen.daily.summary' && properties.summary_id === summaryId;
}

/** Without the summary that a later one of the same day replaces, or else without the oldest event. */
function withoutLeastNeeded(events: readonly TelemetryEvent[]): readonly TelemetryEvent[] {
  const replaced = events.findIndex(({ event_name: name, properties }) => {
    const { summary_id: summaryId, revision } = properties;
    const isLater = (other: TelemetryEvent) =>
      isSummaryOf(other, summaryId) && Number(other.properties.revision) > Number(revision);
    return name === 'tessen.daily.summary' && events.some(isLater);
  });
  return events.toSpliced(Math.max(replaced, 0), 1);
}

export function withPrunedQueue({ state, queue }: TelemetryStore, now: Date): TelemetryStore {
  let pruned: TelemetryQueue = { ...queue, events: sendableEvents(queue.events, now) };
  while (pruned.events.length > 1 && Buffer.byteLength(JSON.stringify(pruned)) > MAX_QUEUE_BYTES) {
    pruned = { ...pruned, events: withoutLeastNeeded(pruned.events) };
  }
  return withPrunedDays({ state, queue: pruned }, localDateFor(now));
}

/** A day is kept until a month has gone by and its last summary has left. */
export function withPrunedDays({ state, queue }: TelemetryStore, today: string): TelemetryStore {
  const oldest = shiftLocalDate(today, -DAYS_KEPT);
  const isDone = (day: TelemetryDay) =>
    day.localDate < oldest &&
    Math.max(day.lastUploadedRevision, day.lastQueuedRevision) >= day.revision &&
    !queue.events.some((event) => isSummaryOf(event, day.summaryId));
  const days = readMap(state.days, (_, date) => {
    const day = state.days[date];
    return day && !isDone(day) ? day : undefined;
  });
  return { state: { ...state, days }, queue };
}

export function withEvent(
  { state, queue }: TelemetryStore,
  name: TelemetryEventName,
  properties: Fields,
  { app, now, randomUUID }: TelemetryContext,
): TelemetryStore {
  const instant = now();
  const { installId } = state;
  const event = createEvent({ eventId: randomUUID(), installId, name, properties, app, instant });
  return withPrunedQueue({ state, queue: { ...queue, events: [...queue.events, event] } }, instant);
}

/** Queues an event unless the same one of this installation waits already. */
export function withUniqueEvent(
  store: TelemetryStore,
  name: TelemetryEventName,
  properties: Fields,
  context: TelemetryContext,
): TelemetryStore {
  const text = JSON.stringify(properties);
  const isQueued = store.queue.events.some(
    (event) =>
      event.event_name === name &&
      event.install_id === store.state.installId &&
      JSON.stringify(event.properties) === text,
  );
  return isQueued ? store : withEvent(store, name, properties, context);
}

export function withDay({ state, queue }: TelemetryStore, day: TelemetryDay): TelemetryStore {
  return { state: { ...state, days: { ...state.days, [day.localDate]: day } }, queue };
}

export function dayOf({ state }: TelemetryStore, localDate: string): TelemetryDay {
  return state.days[localDate] ?? newDay(localDate, state.installId);
}

export function withSummary(
  store: TelemetryStore,
  day: TelemetryDay,
  context: TelemetryContext,
): TelemetryStore {
  const revision = day.revision + 1;
  const isOver = day.localDate < localDateFor(context.now());
  const summarized = {
    ...day,
    revision,
    dirty: false,
    lastQueuedRevision: revision,
    lastAutoQueuedRevision: isOver ? revision : day.lastAutoQueuedRevision,
  };
  const properties = dailySummaryProperties(summarized, store.state.repositoryLastUsed);
  return withEvent(withDay(store, summarized), 'tessen.daily.summary', properties, context);
}

/** Queues the summary of every day that is over and changed since its last one. */
export function withEarlierSummaries(
  store: TelemetryStore,
  context: TelemetryContext,
): TelemetryStore {
  const today = localDateFor(context.now());
  return Object.values(store.state.days)
    .filter(({ dirty, localDate }) => dirty && localDate < today)
    .reduce((current, day) => withSummary(current, day, context), store);
}

export function withRepositoryOpened(
  store: TelemetryStore,
  identity: string,
  switches: { readonly switched: boolean; readonly worktreeSwitch: boolean },
  context: TelemetryContext,
): TelemetryStore {
  const current = withEarlierSummaries(store, context);
  const today = localDateFor(context.now());
  const key = createHmac('sha256', current.state.repoSecret).update(identity).digest('hex');
  const { state, queue } = withDay(current, withRepository(dayOf(current, today), key, switches));
  const since = shiftLocalDate(today, -29);
  const repositoryLastUsed = readMap({ ...state.repositoryLastUsed, [key]: today }, (date) =>
    typeof date === 'string' && date >= since ? date : undefined,
  );
  return { state: { ...state, repositoryLastUsed }, queue };
}
