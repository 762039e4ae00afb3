import { win32 } from 'node:path';
import { createTranslator, type LanguageTag } from '../../../public/i18n.js';
import {
  waitForWindowsRelaunchConfirmation,
  WINDOWS_INSTALL_CONFIRM_ARGUMENT,
} from './windows-install-confirmation.js';
import { WindowsInstallError } from './windows-install-error.js';
import { WINDOWS_INSTALL_MESSAGES } from './windows-install-messages.js';
import type { WindowsInstallPlan } from './windows-install-plan.js';
import type { InstallSystem, StartedApp } from './windows-install-system.js';
import { isInsideWindowsFolder, type WindowsInstallation } from './windows-layout.js';

export type WindowsInstallPhase =
  | 'redirect'
  | 'outdated'
  | 'waiting'
  | 'copying'
  | 'switching'
  | 'starting'
  | 'complete'
  | 'error';

/** What the user sees of an installation. */
export interface WindowsInstallProgress {
  readonly phase: WindowsInstallPhase;
  readonly percent: number;
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  /** Stands under the bar. */
  readonly stage: string;
}

export interface WindowsInstallOptions {
  readonly plan: WindowsInstallPlan;
  readonly system: InstallSystem;
  readonly language?: LanguageTag;
  readonly onProgress?: (progress: WindowsInstallProgress) => Promise<unknown>;
  /** Keeps every other start of the app out; false when one runs. Asked once an old app has ended. */
  readonly takeLock?: () => boolean;
  /** Lets the installed app have the lock. */
  readonly beforeRelaunch?: () => unknown;
  readonly completionDelayMs?: number;
}

const PREVIOUS_EXECUTABLES = ['Pallisk.exe', 'Tessen.exe'];
const OLD_APP_PATIENCE = { timeoutMs: 30_000, pollMs: 150 };
const STOP_PATIENCE = { timeoutMs: 5000, pollMs: 150 };

async function quietly(work: Promise<unknown>): Promise<void> {
  await work.catch(() => undefined);
}

async function waitForWindowsProcessExit(
  pid: number,
  { processId }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  if (pid === processId) throw new Error('Invalid Windows update handoff process.');
  if (await system.waitForExit(pid, OLD_APP_PATIENCE)) return;
  throw new Error('Timed out waiting for the current Corvane process to exit.');
}

async function copyPackage(
  { sourceRoot, installed, stagingRoot, previousRoot }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const copy = `${stagingRoot}.partial`;
  await system.makeFolder(installed.installParent);
  for (const rest of [stagingRoot, copy]) await system.remove(rest);
  // Where no app is in place, an installation that was cut short has left the only one there.
  if (system.exists(installed.installRoot)) await system.remove(previousRoot);
  try {
    await system.copyFolder(sourceRoot, copy);
    for (const name of PREVIOUS_EXECUTABLES) await system.remove(win32.join(copy, name));
    // Waits for antivirus programs that look at the new files: later no app would be in place meanwhile.
    await system.move(copy, stagingRoot);
  } finally {
    await quietly(system.remove(copy));
  }
}

async function restorePreviousApp(
  { installed: { installRoot }, previousRoot }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  if (!system.exists(previousRoot)) return;
  try {
    await system.move(previousRoot, installRoot);
  } catch (moveError) {
    try {
      await system.remove(installRoot);
      await system.copyFolder(previousRoot, installRoot);
    } catch (copyError) {
      throw recoveryRequired(previousRoot, new AggregateError([moveError, copyError]));
    }
  }
}

function recoveryRequired(previousRoot: string, cause: unknown): WindowsInstallError {
  return new WindowsInstallError(
    'WINDOWS_INSTALL_RECOVERY_REQUIRED',
    `Corvane could not restore the previous app automatically. Backup: ${previousRoot}`,
    { cause },
  );
}

async function switchToNewApp(plan: WindowsInstallPlan, system: InstallSystem): Promise<void> {
  const { installed, stagingRoot, previousRoot } = plan;
  const { installRoot } = installed;
  if (system.exists(installRoot)) await system.move(installRoot, previousRoot);
  try {
    await system.move(stagingRoot, installRoot);
  } catch (error) {
    await restorePreviousApp(plan, system);
    throw error;
  }
}

/** Deleting takes long and can fail: it comes last, when the old app is back in its place. */
async function rollbackWindowsAppSwitch(
  plan: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const { installed, stagingRoot, previousRoot } = plan;
  try {
    await system.move(installed.installRoot, stagingRoot);
  } catch (error) {
    // After a first installation there is nothing to bring back, and the next one replaces the rest.
    if (!system.exists(previousRoot)) return;
    throw recoveryRequired(previousRoot, error);
  }
  await restorePreviousApp(plan, system);
  await quietly(system.remove(stagingRoot));
}

async function stopWindowsRelaunchedApp(app: StartedApp, system: InstallSystem): Promise<void> {
  if (app.pid === undefined) return;
  await system.stop(app.pid);
  await system.waitForExit(app.pid, STOP_PATIENCE);
}

async function persistWindowsInstalledVersion(
  { version, processId, installed: { stateFile } }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const beside = `${stateFile}.installing-${processId}`;
  const state = { version, installedAt: new Date().toISOString() };
  try {
    await system.writeText(beside, `${JSON.stringify(state, null, 2)}\n`);
    await system.move(beside, stateFile);
  } finally {
    await quietly(system.remove(beside));
  }
}

/** A folder of the app's earlier name may also be somebody else's. */
export function holdsInstallation(
  { executable, stateFile }: WindowsInstallation,
  system: Pick<InstallSystem, 'exists'>,
): boolean {
  return system.exists(executable) || system.exists(stateFile);
}

export async function removeInstallation(
  { shortcut, installParent }: WindowsInstallation,
  system: Pick<InstallSystem, 'remove'>,
): Promise<void> {
  await system.remove(shortcut);
  await system.remove(installParent);
}

async function cleanupLegacyWindowsInstallation(
  { legacy, sourceRoot }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  if (!legacy || !holdsInstallation(legacy, system)) return;
  if (isInsideWindowsFolder(sourceRoot, legacy.installParent)) return;
  await quietly(removeInstallation(legacy, system));
}

/** A package that does not start would be tried again at every quit: the next time it is fetched afresh. */
async function forgetPreparedUpdate(
  { installed, sourceRoot }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const updates = win32.join(installed.installParent, 'updates');
  if (!isInsideWindowsFolder(sourceRoot, updates)) return;
  const [version = ''] = win32.relative(updates, sourceRoot).split('\\');
  await quietly(system.remove(win32.join(updates, version, 'ready.json')));
}

async function startNewApp(plan: WindowsInstallPlan, system: InstallSystem): Promise<void> {
  const { installed, confirmFile, args } = plan;
  let app: StartedApp | undefined;
  try {
    const confirm = `${WINDOWS_INSTALL_CONFIRM_ARGUMENT}${confirmFile}`;
    app = await system.start(installed.executable, [confirm, ...args]);
    await waitForWindowsRelaunchConfirmation(confirmFile, app, system);
    await persistWindowsInstalledVersion(plan, system);
  } catch (error) {
    if (app) await stopWindowsRelaunchedApp(app, system);
    await forgetPreparedUpdate(plan, system);
    throw error;
  }
}

function progressTexts({ version, installedVersion }: WindowsInstallPlan, language: LanguageTag) {
  const translate = createTranslator(WINDOWS_INSTALL_MESSAGES, language);
  const withBlank = (text: string) => (text === '' ? '' : ` ${text}`);
  const values = {
    version: withBlank(version),
    installedVersion: withBlank(installedVersion),
  };
  return (key: string) => translate(key, values);
}

/**
 * Brings the app to its fixed place and starts it there; resolves when this process may end. Whatever
 * fails, and wherever the machine stops, a whole version is left.
 */
export async function bootstrapWindowsApp({
  plan,
  system,
  language = 'en',
  onProgress = async () => undefined,
  takeLock = () => true,
  beforeRelaunch = () => undefined,
  completionDelayMs = 2000,
}: WindowsInstallOptions): Promise<void> {
  const { status, installed, args, waitForPid, stagingRoot, previousRoot, confirmFile } = plan;
  const text = progressTexts(plan, language);

  if (status === 'redirect' || status === 'outdated') {
    await onProgress({
      phase: status,
      percent: 100,
      title: text(`${status}.title`),
      message: text(`${status}.message`),
      detail: text(`${status}.detail`),
      stage: text('stage.fixedLocation'),
    });
    await system.wait(completionDelayMs);
    await system.start(installed.executable, args);
    return;
  }

  const report = (phase: 'waiting' | 'copying' | 'switching' | 'starting', percent: number) =>
    onProgress({
      phase,
      percent,
      title: text(`progress.${status}Title`),
      message: text(`${phase}.message`),
      stage: text(`stage.${phase}`),
    });

  if (waitForPid !== undefined) {
    await report('waiting', 5);
    await waitForWindowsProcessExit(waitForPid, plan, system);
  }
  if (!takeLock()) {
    throw new WindowsInstallError('WINDOWS_INSTALL_APP_RUNNING', 'Another Corvane is running.');
  }

  try {
    await report('copying', 12);
    await copyPackage(plan, system);
    await report('switching', 76);
    await switchToNewApp(plan, system);
  } catch (error) {
    await quietly(system.remove(stagingRoot));
    throw error;
  }

  try {
    await report('starting', 88);
    await system.remove(confirmFile);
    await beforeRelaunch();
    await startNewApp(plan, system);
  } catch (error) {
    await rollbackWindowsAppSwitch(plan, system);
    throw error;
  } finally {
    await quietly(system.remove(confirmFile));
  }

  await cleanupLegacyWindowsInstallation(plan, system);
  await quietly(system.remove(previousRoot));
  await onProgress({
    phase: 'complete',
    percent: 100,
    title: text(`complete.${status}Title`),
    message: text(`complete.${status}Message`),
    detail: text(waitForPid === undefined ? 'complete.manualDetail' : 'complete.automaticDetail'),
    stage: text('stage.complete'),
  });
  await system.wait(completionDelayMs);
}
