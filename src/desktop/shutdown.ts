import { ownArguments } from './own-start.js';
import { mayLeaveWorkbench } from './repository/leave-workbench.js';
import { closeActiveServer } from './repository/server.js';
import { state } from './state.js';
import { DEFAULT_TELEMETRY_SHUTDOWN_UPLOAD_TIMEOUT_MS } from './telemetry/upload-scheduler.js';
import { saveCurrentWindowState } from './window/window-state.js';

/** A save that takes longer has reached the server, which finishes it before it closes. */
const SAVE_PATIENCE_MS = 3000;

/** Ends the app in order: each step begins when the one before it has ended, be it by a failure. */
export async function completeDesktopShutdown(
  steps: readonly (() => unknown)[],
  exit: (code: number) => void,
): Promise<void> {
  for (const step of steps) {
    try {
      await step();
    } catch {
      // Nothing keeps the app from closing.
    }
  }
  exit(0);
}

/** The one way out of the running app, whoever wants it to end. Runs once, unless the user stays. */
export async function quitAfterClosingServer(): Promise<void> {
  // Who quits twice is asked once, and both wait for the answer.
  if (state.isQuitting || !(await mayLeaveWorkbench(SAVE_PATIENCE_MS)) || state.isQuitting) return;
  state.isQuitting = true;
  const { shell, mainWindow, telemetryClient, telemetryUploadScheduler } = state;
  state.telemetryActivityTracker?.stop();
  state.telemetryActivityTracker = null;
  telemetryUploadScheduler?.stop();
  state.updateCheckScheduler?.stop();

  const lastUpload = {
    upload: true,
    uploadTimeoutMs: DEFAULT_TELEMETRY_SHUTDOWN_UPLOAD_TIMEOUT_MS,
  };
  await completeDesktopShutdown(
    [
      saveCurrentWindowState,
      () => mainWindow?.destroyed() === false && mainWindow.destroy(),
      () => closeActiveServer(),
      () => telemetryUploadScheduler?.shutdown() ?? telemetryClient?.shutdown(lastUpload),
      () => {
        state.isEverythingClosed = true;
      },
      () => state.updateController?.installPendingUpdateOnQuit(),
      // An update starts the app by itself.
      () =>
        state.nextStart &&
        !state.updateController?.hasPendingUpdateOnQuit() &&
        shell.relaunch?.([...ownArguments(shell), ...state.nextStart]),
    ],
    (code) => shell.exit(code),
  );
}
