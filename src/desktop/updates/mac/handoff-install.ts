import { rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import {
  prepareDesktopDevelopmentHandoffInstallation,
  restoreDesktopDevelopmentHandoffInstallation,
} from '../../configuration/config.js';
import { startDetachedProcess, waitForProcessExit } from '../../processes.js';
import {
  MAC_EXECUTABLE_NAMES,
  MacAppRunningError,
  readMacAppExecutableName,
  runMacTool,
  runningMacAppProcessIds,
  type RunTool,
  waitForMacAppProcessesExit,
} from './app-bundle.js';
import { beginMacAppContentsReplacement } from './app-contents.js';
import type { HandoffReady } from './handoff-ready.js';
import { removeHandoffFolder } from './handoff-update.js';

const EXIT_PATIENCE = { timeoutMs: 120_000, pollMs: 150 };
const START_CONFIRMATION_MS = 2000;

/** Starts an app and sees whether it stays. */
type LaunchApp = (appPath: string, args: readonly string[]) => Promise<void>;

interface HandoffInstallation {
  readonly ready: HandoffReady;
  readonly readyFile: string;
  /** The app that started this installation. */
  readonly waitForProcessId: number;
  readonly launchApp: LaunchApp;
  /** Called right before the contents change: from here on only the end leaves a version that works. */
  readonly onReplacing: () => void;
  readonly run?: RunTool;
  readonly exitPatience?: typeof EXIT_PATIENCE;
}

export async function waitForMacProcessExit(
  processId: number,
  patience = EXIT_PATIENCE,
): Promise<void> {
  if (!Number.isInteger(processId) || processId <= 0 || processId === process.pid) {
    throw new Error('Invalid macOS development handoff process.');
  }
  if (!(await waitForProcessExit(processId, patience))) {
    throw new MacAppRunningError('Timed out waiting for the current Corvane process to exit.');
  }
}

export async function launchAndConfirmMacApp(
  appPath: string,
  {
    args,
    environment,
    run = runMacTool,
    confirmationMs = START_CONFIRMATION_MS,
  }: {
    readonly args: readonly string[];
    readonly environment: NodeJS.ProcessEnv;
    readonly run?: RunTool;
    readonly confirmationMs?: number;
  },
): Promise<void> {
  const name = await readMacAppExecutableName(appPath, run);
  if (!MAC_EXECUTABLE_NAMES.includes(name)) {
    throw new Error('The macOS App has an unsupported executable identity.');
  }
  const executable = path.join(appPath, 'Contents', 'MacOS', name);
  const app = await startDetachedProcess(executable, args, { env: environment });
  await wait(confirmationMs);
  if (app.exitCode === null && app.signalCode === null) return;
  // Whoever clicked it in the Dock may have been quicker: a second start ends at once.
  const others = await runningMacAppProcessIds(appPath, { excludedProcessIds: [process.pid], run });
  if (others.length > 0) return;
  throw new Error('The internal Corvane App exited before startup confirmation.');
}

/** Puts the prepared build in the place of the installed app; a failure brings everything back. */
export async function installPreparedMacDevelopmentHandoff({
  ready,
  readyFile,
  waitForProcessId,
  launchApp,
  onReplacing,
  run = runMacTool,
  exitPatience = EXIT_PATIENCE,
}: HandoffInstallation): Promise<void> {
  const { handoff, sourceAppPath, targetAppPath, userDataDir, launchArgs } = ready;
  const processes = { excludedProcessIds: [process.pid], run };
  /** Latest first. */
  const undo: (() => Promise<unknown>)[] = [];
  try {
    await waitForMacProcessExit(waitForProcessId, exitPatience);
    await waitForMacAppProcessesExit(targetAppPath, processes);

    const replacement = await beginMacAppContentsReplacement({
      sourceAppPath,
      targetAppPath,
      expectedVersion: handoff.version,
      run,
      async beforeReplacing() {
        // The copy took long enough for somebody to start the app again.
        await waitForMacAppProcessesExit(targetAppPath, { ...processes, timeoutMs: 0 });
        const { prepared, ...consent } = await prepareDesktopDevelopmentHandoffInstallation({
          userDataDir,
          handoff,
        });
        if (!prepared) throw new Error('Development handoff installation was not prepared.');
        undo.unshift(() =>
          restoreDesktopDevelopmentHandoffInstallation({ ...consent, userDataDir, handoff }),
        );
        onReplacing();
      },
    });
    undo.unshift(replacement.rollback);
    await launchApp(targetAppPath, launchArgs);
    await replacement.commit();
  } catch (error) {
    if (error instanceof MacAppRunningError) throw error;
    // The old app starts again. Were the build still ready, each quit would only repeat this.
    undo.push(() => launchApp(targetAppPath, launchArgs));
    await rm(readyFile, { force: true }).catch(() => undefined);
    for (const step of undo) await step().catch(() => undefined);
    throw error;
  }
  await removeHandoffFolder(path.dirname(readyFile), run).catch(() => undefined);
}
