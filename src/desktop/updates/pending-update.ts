import type { UpdateStatus } from '../../types/update-status.js';
import type { UpdateTelemetryState } from '../telemetry/update-properties.js';
import type { DesktopMessageKey } from '../texts/desktop-messages.js';
import { errorText } from '../texts/error-text.js';
import type { DevelopmentHandoffReceipt } from './development-handoff.js';
import type { UpdateManifest } from './types.js';

export type Trigger = 'manual' | 'automatic';

/** Starts the installation of what was prepared; the app quits right after. */
export type LaunchUpdate = () => Promise<unknown>;

/** A newer release, from its discovery until it is installed. Its download changes it in place. */
export interface PendingUpdate {
  readonly version: string;
  trigger: Trigger;
  state: 'available' | 'downloading' | 'downloaded' | 'error';
  readonly manifest?: UpdateManifest;
  readonly handoff?: DevelopmentHandoffReceipt;
  launch?: LaunchUpdate;
  /** Remembered from an earlier run, and not compared with the feed yet. */
  readonly restored?: true;
}

/** The one newer release that the app knows of. */
export interface KnownUpdate {
  update: PendingUpdate | null;
}

export interface ReportOptions {
  readonly translate: (key: DesktopMessageKey, values?: Readonly<Record<string, string>>) => string;
  readonly showMessage: (message: string, detail: string) => Promise<unknown>;
  readonly showUpdateStatus: (status: UpdateStatus) => void;
  /** Best effort: it never fails. */
  readonly recordUpdateState: (state: UpdateTelemetryState) => Promise<unknown>;
}

/** Fetch only says that it failed. Why is its cause, or several: one for each address of the server. */
export function failureDetail(error: unknown): string {
  const cause = (error instanceof TypeError && error.cause) || error;
  const reasons: readonly unknown[] = cause instanceof AggregateError ? cause.errors : [cause];
  return errorText(reasons[0]);
}

type Failure = Pick<UpdateTelemetryState, 'error_code' | 'stage'>;

/** `${key}Retry` is the page's text; who asked for the update gets a message besides. */
type FailureKey = `updates.${'saveChoice' | 'download' | 'prepare'}Failed`;

/** How it is told that an update could not be fetched. */
export interface FetchFailure extends Required<Failure> {
  readonly key: FailureKey;
}

export const PREPARATION_FAILURE: FetchFailure = {
  key: 'updates.prepareFailed',
  error_code: 'copy',
  stage: 'prepare',
};

export interface UpdateReports {
  readonly record: (
    trigger: Trigger,
    step: Omit<UpdateTelemetryState, 'trigger' | 'from_version'>,
  ) => Promise<unknown>;
  readonly send: (
    state: UpdateStatus['state'],
    key: DesktopMessageKey,
    details?: Pick<UpdateStatus, 'version' | 'manual' | 'detail'>,
  ) => void;
  readonly showMessage: (key: DesktopMessageKey, detail?: string) => Promise<unknown>;
  /** Tells of a check that did not get as far as an update. */
  readonly refuse: (
    trigger: Trigger,
    key: DesktopMessageKey,
    failure: Pick<UpdateTelemetryState, 'error_code' | 'to_version'>,
    detail?: string,
  ) => Promise<'error'>;
  readonly announce: (update: PendingUpdate) => void;
  /** Shows that it is ready. */
  readonly remind: (update: Pick<PendingUpdate, 'version'>) => void;
  readonly succeed: (update: PendingUpdate) => 'downloaded';
  readonly fail: (
    update: PendingUpdate,
    key: FailureKey,
    failure: Failure | null,
    error: unknown,
  ) => Promise<'error'>;
}

/** Tells the user and the usage counts what becomes of an update. */
export function createUpdateReports(
  runningVersion: string,
  { translate, ...options }: ReportOptions,
): UpdateReports {
  const record: UpdateReports['record'] = (trigger, step) =>
    options.recordUpdateState({ trigger, from_version: runningVersion, ...step });
  const send: UpdateReports['send'] = (state, key, details = {}) => {
    const message = translate(key, { version: details.version ?? '' });
    options.showUpdateStatus({ state, ...details, message });
  };
  const showMessage: UpdateReports['showMessage'] = (key, detail = '') =>
    options.showMessage(translate(key), detail);

  const remind: UpdateReports['remind'] = ({ version }) =>
    send('downloaded', 'updates.downloaded', { version });

  return {
    record,
    send,
    showMessage,
    remind,
    async refuse(trigger, key, failure, detail = '') {
      void record(trigger, { state: 'failed', stage: 'check', ...failure });
      if (trigger === 'manual') {
        send('error', key, { manual: true, ...(detail && { detail }) });
        await showMessage(key, detail);
      }
      return 'error';
    },
    announce({ version, handoff }) {
      const key = handoff ? 'updates.handoffAvailableVersion' : 'updates.availableVersion';
      send('available', key, { version });
    },
    succeed(update) {
      const { version, trigger } = update;
      update.state = 'downloaded';
      void record(trigger, { state: 'downloaded', to_version: version || null });
      remind(update);
      return 'downloaded';
    },
    async fail(update, key, failure, error) {
      const { version, trigger } = update;
      const manual = trigger === 'manual';
      const detail = failureDetail(error);
      update.state = 'error';
      if (failure) {
        void record(trigger, { state: 'failed', to_version: version || null, ...failure });
      }
      send('error', `${key}Retry`, { version, manual, detail });
      if (manual) await showMessage(key, detail);
      return 'error';
    },
  };
}
