import { setTimeout as wait } from 'node:timers/promises';
import { CHANGE_PATIENCE_MS } from '../server/orderly-end.js';
import { ownArguments } from './own-start.js';
import { mayLeaveWorkbench } from './repository/leave-workbench.js';
import { closeActiveServer } from './repository/server.js';
import { state } from './state.js';
import { DEFAULT_TELEMETRY_SHUTDOWN_UPLOAD_TIMEOUT_MS } from './telemetry/upload-scheduler.js';
import { saveCurrentWindowState } from './window/window-state.js';

/** A save that takes longer has reached the server, which finishes it before it closes. */
const SAVE_PATIENCE_MS = 3000;

/** Answers true once: for the caller that shall end the app. */
async function beginToQuit(): Promise<boolean> {
  if (state.isQuitting) return false;
  const decision = mayLeaveWorkbench(SAVE_PATIENCE_MS).finally(() => {
    state.quitDecision = null;
  });
  state.quitDecision = decision;
  const mayLeave = await decision;
  // Who quits twice is asked once, and both wait for the answer.
  if (!mayLeave || state.isQuitting) return false;
  state.isQuitting = true;
  return true;
}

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

interface QuitOptions {
  /** The user wants the app again, also where an update that is to start it does not. */
  readonly comesBack?: boolean;
}

/** The one way out of the running app, whoever wants it to end. Runs once, unless the user stays. */
export async function quitAfterClosingServer({
  comesBack = false,
}: QuitOptions = {}): Promise<void> {
  if (!(await beginToQuit())) return;
  if (comesBack) state.nextStart ??= [];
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
      () => Promise.race([state.linkChanges, wait(CHANGE_PATIENCE_MS)]),
      () => telemetryUploadScheduler?.shutdown() ?? telemetryClient?.shutdown(lastUpload),
      () => {
        state.isEverythingClosed = true;
      },
      () => state.updateController?.installPendingUpdateOnQuit(),
      // An update starts the app by itself.
      () =>
        state.nextStart &&
        !state.updateController?.hasPendingUpdateOnQuit() &&
        shell.relaunch([...ownArguments(shell), ...state.nextStart]),
    ],
    (code) => shell.exit(code),
  );
}
