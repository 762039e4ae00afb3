export const STARTUP_UPDATE_CHECK_DELAY_MS = 5000;
export const AUTOMATIC_UPDATE_CHECK_INTERVAL_MS = 60 * 60_000;
export const AUTOMATIC_UPDATE_CHECK_MIN_GAP_MS = 30 * 60_000;
export const AUTOMATIC_UPDATE_RETRY_DELAY_MS = 5 * 60_000;

export interface UpdateCheckScheduler<Result> {
  readonly start: () => void;
  readonly stop: () => void;
  /** The user came back to the window or the application. */
  readonly onActivate: () => Promise<Result | 'inactive' | 'throttled'>;
  readonly onResume: () => Promise<Result | 'inactive' | 'throttled'>;
  readonly checkManually: () => Promise<Result>;
  /** Whether a retry was scheduled: one failure gets one. */
  readonly retrySoon: () => boolean;
}

/** Decides when to look for updates without being asked. */
export function createUpdateCheckScheduler<Result>({
  checkForUpdates,
  now = Date.now,
}: {
  readonly checkForUpdates: (options: { readonly manual: boolean }) => Promise<Result | 'error'>;
  readonly now?: () => number;
}): UpdateCheckScheduler<Result | 'error'> {
  let isStarted = false;
  let startTimer: NodeJS.Timeout | undefined;
  let interval: NodeJS.Timeout | undefined;
  let retryTimer: NodeJS.Timeout | undefined;
  let lastCheckAt = Number.NEGATIVE_INFINITY;
  /** Whether a failure had its retry. The next check is the hourly one: a bad package is large. */
  let hasRetried = false;

  const check = async (): Promise<Result | 'error'> => {
    lastCheckAt = now();
    const result = await checkForUpdates({ manual: false });
    if (result === 'error') retrySoon();
    return result;
  };
  // Also when the clock was set back meanwhile: else no check would come until it has caught up.
  const isDue = () => Math.abs(now() - lastCheckAt) >= AUTOMATIC_UPDATE_CHECK_MIN_GAP_MS;
  const checkHourly = () => {
    if (!isDue()) return;
    hasRetried = false;
    void check();
  };
  const checkForUser = async () => {
    if (!isStarted) return 'inactive';
    return hasRetried || !isDue() ? 'throttled' : check();
  };
  const retrySoon = () => {
    if (!isStarted || hasRetried) return false;
    hasRetried = true;
    retryTimer = setTimeout(() => void check(), AUTOMATIC_UPDATE_RETRY_DELAY_MS);
    return true;
  };

  return {
    start() {
      if (isStarted) return;
      isStarted = true;
      startTimer = setTimeout(() => void check(), STARTUP_UPDATE_CHECK_DELAY_MS);
      interval = setInterval(checkHourly, AUTOMATIC_UPDATE_CHECK_INTERVAL_MS);
    },
    stop() {
      isStarted = false;
      clearTimeout(startTimer);
      clearInterval(interval);
      clearTimeout(retryTimer);
    },
    onActivate: checkForUser,
    onResume: checkForUser,
    checkManually: () => checkForUpdates({ manual: true }),
    retrySoon,
  };
}
