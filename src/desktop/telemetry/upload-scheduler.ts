import type { TelemetryClient } from './client.js';

export const DEFAULT_TELEMETRY_INITIAL_UPLOAD_DELAY_MS = 2000;
export const DEFAULT_TELEMETRY_UPLOAD_INTERVAL_MS = 60_000;
export const DEFAULT_TELEMETRY_UPLOAD_TIMEOUT_MS = 10_000;
export const DEFAULT_TELEMETRY_SHUTDOWN_UPLOAD_TIMEOUT_MS = 1500;

export interface TelemetryUploadScheduler {
  readonly start: () => boolean;
  readonly stop: () => void;
  /** One pass at a time; who asks meanwhile gets the answer of the one that runs. */
  readonly flushNow: () => Promise<boolean>;
  readonly shutdown: () => Promise<void>;
}

export function createTelemetryUploadScheduler({
  telemetry,
  beforeQueueDailySummary = () => undefined,
  initialDelayMs = DEFAULT_TELEMETRY_INITIAL_UPLOAD_DELAY_MS,
  intervalMs = DEFAULT_TELEMETRY_UPLOAD_INTERVAL_MS,
  uploadTimeoutMs = DEFAULT_TELEMETRY_UPLOAD_TIMEOUT_MS,
  shutdownUploadTimeoutMs = DEFAULT_TELEMETRY_SHUTDOWN_UPLOAD_TIMEOUT_MS,
}: {
  readonly telemetry: TelemetryClient;
  readonly beforeQueueDailySummary?: () => unknown;
  readonly initialDelayMs?: number;
  readonly intervalMs?: number;
  readonly uploadTimeoutMs?: number;
  readonly shutdownUploadTimeoutMs?: number;
}): TelemetryUploadScheduler {
  let timers: readonly NodeJS.Timeout[] = [];
  let pass: Promise<boolean> | null = null;

  const runPass = async () => {
    try {
      await beforeQueueDailySummary();
      await telemetry.queueDailySummary();
      return await telemetry.flush({ timeoutMs: uploadTimeoutMs });
    } catch {
      return false;
    }
  };
  const flushNow = () => (pass ??= runPass().finally(() => (pass = null)));
  const stop = () => {
    timers.forEach(clearTimeout);
    timers = [];
  };

  return {
    start() {
      if (timers.length > 0) return false;
      timers = [
        setTimeout(() => void flushNow(), initialDelayMs).unref(),
        setInterval(() => void flushNow(), intervalMs).unref(),
      ];
      return true;
    },
    stop,
    flushNow,
    async shutdown() {
      stop();
      const deadline = performance.now() + shutdownUploadTimeoutMs;
      const timeIsUp = new Promise(
        (resolve) => void setTimeout(resolve, shutdownUploadTimeoutMs).unref(),
      );
      await Promise.race([pass, timeIsUp]);
      const timeLeft = deadline - performance.now();
      // A pass that still hangs would send the same events twice.
      const upload = pass === null && timeLeft > 0;
      await telemetry.shutdown(upload ? { upload, uploadTimeoutMs: timeLeft } : {});
    },
  };
}
