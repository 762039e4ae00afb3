import type { ViewMode } from '../../types/preferences.js';
import type { Off, Shell, ShellWindow, WindowEvent } from '../shell/types.js';
import type { TelemetryClient } from './client.js';
import { localDateFor } from './dates.js';
import type { ActivityDuration } from './days.js';

export const DEFAULT_TELEMETRY_ACTIVITY_RECONCILE_INTERVAL_MS = 5000;
/** Who has touched nothing for longer does not work with the window in front of them. */
export const TELEMETRY_INTERACTIVE_IDLE_SECONDS = 300;

const WINDOW_TRANSITION_EVENTS: readonly WindowEvent[] = [
  'focus',
  'blur',
  'show',
  'hide',
  'minimize',
  'restore',
  'closed',
];

/** Both clocks tick apart: the idle time counts as reset when it lags by more than this. */
const CLOCK_TOLERANCE_SECONDS = 0.5;

export interface ActivitySnapshot {
  readonly foreground: boolean;
  readonly interactive: boolean;
  /** NaN when the system does not tell. */
  readonly idleSeconds: number;
  readonly mode: ViewMode;
  readonly localDate: string;
}

type Activity = Pick<ActivitySnapshot, 'foreground' | 'interactive' | 'idleSeconds'>;

/**
 * How much of the time between two snapshots somebody worked: until the idle limit was reached from
 * the first, and since the last input before the second.
 */
export function interactiveElapsedMilliseconds(
  previous: Activity,
  current: Activity,
  elapsedMs: number,
): number {
  const untilIdle = (TELEMETRY_INTERACTIVE_IDLE_SECONDS - previous.idleSeconds) * 1000;
  const activeEnd = previous.interactive ? Math.max(0, Math.min(elapsedMs, untilIdle)) : 0;

  const { idleSeconds } = current;
  const isActive = current.foreground && idleSeconds < TELEMETRY_INTERACTIVE_IDLE_SECONDS;
  const withoutInput = previous.idleSeconds + elapsedMs / 1000;
  const wasReset = !(idleSeconds + CLOCK_TOLERANCE_SECONDS >= withoutInput);
  const lastInput = isActive && wasReset ? Math.max(0, elapsedMs - idleSeconds * 1000) : elapsedMs;
  return activeEnd + elapsedMs - Math.max(activeEnd, lastInput);
}

export interface TelemetryActivityTracker {
  readonly start: () => boolean;
  readonly stop: () => boolean;
  /** Counts the time since the last sample now. */
  readonly flush: () => boolean;
  readonly setMode: (mode: ViewMode) => boolean;
}

export function createTelemetryActivityTracker({
  shell,
  window,
  telemetry,
  mode: initialMode = 'preview',
  isEnding = () => false,
  clock = () => performance.now(),
  now = () => new Date(),
  intervalMs = DEFAULT_TELEMETRY_ACTIVITY_RECONCILE_INTERVAL_MS,
}: {
  readonly shell: Pick<Shell, 'idleSeconds' | 'screenLocked' | 'on'>;
  readonly window: ShellWindow;
  readonly telemetry: Pick<TelemetryClient, 'recordActivityDuration'>;
  readonly mode?: ViewMode;
  /** Whether the application quits or installs an update: nobody works with it any more. */
  readonly isEnding?: () => boolean;
  readonly clock?: () => number;
  readonly now?: () => Date;
  readonly intervalMs?: number;
}): TelemetryActivityTracker {
  let mode = initialMode;
  let locked = false;
  let suspended = false;
  let last: { readonly snapshot: ActivitySnapshot; readonly at: number } | null = null;
  let subscriptions: readonly Off[] = [];

  const readIdleSeconds = () => {
    try {
      const seconds = shell.idleSeconds();
      return seconds >= 0 ? seconds : Number.NaN;
    } catch {
      return Number.NaN;
    }
  };
  const isInFront = () => {
    if (suspended || locked || isEnding() || window.destroyed()) return false;
    const { visible, focused } = window.state();
    return visible && focused;
  };
  const takeSnapshot = () => {
    const foreground = isInFront();
    const idleSeconds = readIdleSeconds();
    const interactive = foreground && idleSeconds < TELEMETRY_INTERACTIVE_IDLE_SECONDS;
    const localDate = localDateFor(now());
    last = { snapshot: { foreground, interactive, idleSeconds, mode, localDate }, at: clock() };
    return last;
  };

  /** The whole time since the last sample counts for what held when it began. */
  const sample = (): boolean => {
    if (!last) return false;
    const previous = last;
    const current = takeSnapshot();
    const elapsed = Math.max(0, current.at - previous.at);
    const { foreground, localDate, mode: previousMode } = previous.snapshot;
    const foregroundMs = foreground ? Math.round(elapsed) : 0;
    if (foregroundMs === 0) return false;
    const interactive = interactiveElapsedMilliseconds(
      previous.snapshot,
      current.snapshot,
      elapsed,
    );
    const duration: ActivityDuration = {
      foregroundMs,
      interactiveMs: Math.min(foregroundMs, Math.round(interactive)),
      mode: previousMode,
      localDate,
    };
    return telemetry.recordActivityDuration(duration);
  };
  const sampleThen = (change: () => void) => () => {
    sample();
    change();
    takeSnapshot();
  };

  return {
    start() {
      if (last) return false;
      try {
        locked = shell.screenLocked(TELEMETRY_INTERACTIVE_IDLE_SECONDS);
      } catch {
        locked = false;
      }
      const timer = setInterval(sample, intervalMs).unref();
      subscriptions = [
        () => clearInterval(timer),
        ...WINDOW_TRANSITION_EVENTS.map((event) => window.on(event, () => void sample())),
        shell.on(
          'lock',
          sampleThen(() => (locked = true)),
        ),
        shell.on(
          'unlock',
          sampleThen(() => (locked = false)),
        ),
        shell.on(
          'suspend',
          sampleThen(() => (suspended = true)),
        ),
        shell.on(
          'resume',
          sampleThen(() => (suspended = false)),
        ),
      ];
      takeSnapshot();
      return true;
    },
    stop() {
      if (!last) return false;
      sample();
      last = null;
      for (const end of subscriptions) end();
      return true;
    },
    flush: sample,
    setMode(next) {
      if (next === mode) return false;
      sample();
      mode = next;
      if (last) takeSnapshot();
      return true;
    },
  };
}
