import { normalizeRendererTelemetryAction } from '../../../public/telemetry.js';
import { BUILD_INFO } from '../../build-info.js';
import { corvaneEnvironmentValue } from '../../environment.js';
import { isCorvaneLink } from '../../product-identity.js';
import { saveDesktopUsageAnalyticsEnabled } from '../configuration/config.js';
import { writeConfig } from '../configuration/kept-config.js';
import { shellPlatform } from '../shell/platform.js';
import { liveMainWindow, state } from '../state.js';
import { isInstallConfirmation } from '../updates/windows/install-confirmation.js';
import { createTelemetryActivityTracker } from './activity-sampler.js';
import { createTelemetryClient, type TelemetryClient } from './client.js';
import { initializeUsageAnalyticsSetting, isTelemetryEnabled } from './consent.js';
import type { UpdateTelemetryState } from './update-properties.js';
import { createTelemetryUploadScheduler } from './upload-scheduler.js';

/** Nobody needs the counts of the last seconds so much that the disk should write all day. */
const CHECKPOINT_DELAY_MS = 30_000;

export function telemetryEntryKind(
  args: readonly string[],
): 'windows_bootstrap' | 'deep_link' | 'manual' {
  if (args.some(isInstallConfirmation)) return 'windows_bootstrap';
  return args.some(isCorvaneLink) ? 'deep_link' : 'manual';
}

async function settleConsent(): Promise<boolean> {
  const { enabled } = await initializeUsageAnalyticsSetting({
    userDataDir: state.shell.path('userData'),
    buildInfo: BUILD_INFO,
    currentConfig: state.desktopRepositoryState,
    saveEnabled: (value) =>
      writeConfig((now) => saveDesktopUsageAnalyticsEnabled({ ...now, enabled: value })),
  });
  return enabled;
}

async function startUploads(client: TelemetryClient): Promise<void> {
  const isStarted = await client.initialize();
  if (!isStarted || state.telemetryClient !== client || state.isQuitting) return;
  state.telemetryUploadScheduler = createTelemetryUploadScheduler({
    telemetry: client,
    beforeQueueDailySummary: () => state.telemetryActivityTracker?.flush(),
  });
  state.telemetryUploadScheduler.start();
}

/** Counts the use of the app where the user agreed. The app starts whatever becomes of it. */
export async function initializeDesktopTelemetry(): Promise<void> {
  const { shell } = state;
  const platform = shellPlatform(shell);
  try {
    const usageAnalyticsEnabled = await settleConsent();
    const endpoint = corvaneEnvironmentValue(process.env, 'TELEMETRY_ENDPOINT');
    const client = createTelemetryClient({
      enabled: isTelemetryEnabled({
        isPackaged: shell.packaged,
        buildInfo: BUILD_INFO,
        usageAnalyticsEnabled,
        platform,
      }),
      platform,
      userDataDir: shell.path('userData'),
      buildInfo: BUILD_INFO,
      osVersion: shell.systemVersion,
      checkpointDelayMs: CHECKPOINT_DELAY_MS,
      ...(endpoint && { endpoint }),
    });
    state.usageAnalyticsEnabled = usageAnalyticsEnabled;
    state.telemetryClient = client;
    startUploads(client).catch(() => undefined);
    client.recordLaunch(telemetryEntryKind(shell.argv.slice(1)));
  } catch {
    state.usageAnalyticsEnabled = false;
    state.telemetryClient = null;
  }
}

/** Begins to measure how long somebody works with the window. */
export function startDesktopTelemetryRuntime(): void {
  const { shell, telemetryClient } = state;
  const window = liveMainWindow();
  if (!window || !telemetryClient?.enabled) return;
  state.telemetryActivityTracker = createTelemetryActivityTracker({
    shell,
    window,
    telemetry: telemetryClient,
    mode: state.telemetryMode,
    isEnding: () => state.isQuitting,
  });
  state.telemetryActivityTracker.start();
}

/** Counts what the page reports, all of it or nothing. */
async function recordDesktopTelemetryActions(reported: readonly unknown[]): Promise<number> {
  const { telemetryClient } = state;
  if (!telemetryClient?.enabled) return 0;
  const actions = reported.map(normalizeRendererTelemetryAction);
  const known = actions.filter((action) => action !== null);
  if (known.length < actions.length) return 0;
  for (const action of known) {
    if (action.kind === 'mode') {
      state.telemetryMode = action.mode;
      state.telemetryActivityTracker?.setMode(action.mode);
    } else {
      telemetryClient.recordFeature(action.featureId, { ...action.dimensions });
    }
  }
  return known.length;
}

/** What a server needs to pass on the page's reports. Without it the page reports nothing. */
export function telemetryHooks(): {
  readonly recordTelemetryActions?: typeof recordDesktopTelemetryActions;
} {
  return state.telemetryClient?.enabled
    ? { recordTelemetryActions: recordDesktopTelemetryActions }
    : {};
}

export async function recordTelemetryUpdateState(properties: UpdateTelemetryState): Promise<void> {
  const { telemetryClient } = state;
  // The app may end right after it.
  if (telemetryClient?.recordUpdateState(properties)) await telemetryClient.checkpoint();
}
