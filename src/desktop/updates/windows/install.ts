import { win32 } from 'node:path';
import { createTranslator, type LanguageTag } from '../../../../public/i18n.js';
import {
  appPutAside,
  copyPackage,
  quietly,
  removeSpareApps,
  rollbackWindowsAppSwitch,
  switchToNewApp,
  undoInterruptedSwitch,
} from './app-switch.js';
import {
  waitForWindowsRelaunchConfirmation,
  WINDOWS_INSTALL_CONFIRM_ARGUMENT,
} from './install-confirmation.js';
import { WindowsInstallError } from './install-error.js';
import { WINDOWS_INSTALL_MESSAGES } from './install-messages.js';
import type { WindowsInstallPlan } from './install-plan.js';
import { APP_PATIENCE_MS, type InstallSystem, type StartedApp } from './install-system.js';
import { isFolderOfUserFiles, isInsideWindowsFolder, type WindowsInstallation } from './layout.js';

type WindowsInstallPhase =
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

/** Who has it is the one running app; every other start ends at once. */
export interface InstanceLock {
  /** False while an app runs. */
  readonly take: () => boolean;
  readonly release: () => void;
}

interface WindowsInstallOptions {
  readonly plan: WindowsInstallPlan;
  readonly system: InstallSystem;
  readonly lock: InstanceLock;
  readonly language?: LanguageTag;
  /** Nobody waits for whoever shows it. */
  readonly onProgress?: (progress: WindowsInstallProgress) => void;
  readonly completionDelayMs?: number;
}

const START_POLL_MS = 100;
const OLD_APP_PATIENCE = { timeoutMs: 30_000, pollMs: 150 };
const STOP_PATIENCE = { timeoutMs: 5000, pollMs: 150 };

async function waitForWindowsProcessExit(
  pid: number,
  { processId }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  if (pid === processId) throw new Error('Invalid Windows update handoff process.');
  if (await system.waitForExit(pid, OLD_APP_PATIENCE)) return;
  throw new Error('Timed out waiting for the current Corvane process to exit.');
}

/** Answers whether it is gone. */
async function stopWindowsRelaunchedApp(app: StartedApp, system: InstallSystem): Promise<boolean> {
  // The number of one that has ended may be another process's by now.
  if (app.pid === undefined || app.exitCode() !== null) return true;
  await system.stop(app.pid);
  return system.waitForExit(app.pid, STOP_PATIENCE);
}

/** Windows refuses also while another program looks at this one: that says nothing against it. */
async function startWhenFree(
  program: string,
  args: readonly string[],
  system: InstallSystem,
): Promise<StartedApp> {
  for (let waited = 0; ; waited += START_POLL_MS) {
    try {
      return await system.start(program, args);
    } catch (error) {
      if (waited >= APP_PATIENCE_MS) throw error;
    }
    await system.wait(START_POLL_MS);
  }
}

/** Starts the version in the app's place; fails when it doesn't come up. */
async function startInstalledApp(
  { installed, confirmFile, args }: WindowsInstallPlan,
  system: InstallSystem,
  lock: InstanceLock,
): Promise<void> {
  let app: StartedApp | undefined;
  lock.release();
  try {
    const confirm = `${WINDOWS_INSTALL_CONFIRM_ARGUMENT}${confirmFile}`;
    app = await startWhenFree(installed.executable, [confirm, ...args], system);
    await waitForWindowsRelaunchConfirmation(confirmFile, app, system);
  } catch (error) {
    const hasStartedBefore = !system.exists(installed.untriedStateFile);
    // It only takes long today, or left the field to one that was just quitting.
    if (hasStartedBefore && app && !app.exitCode()) return;
    const isGone = !app || (await stopWindowsRelaunchedApp(app, system));
    // Whoever has the lock runs: the user was quicker then, and this start left it the field.
    if (!isGone || lock.take()) throw error;
  } finally {
    await quietly(system.remove(confirmFile));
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

function progressTexts({ version, installedVersion }: WindowsInstallPlan, language: LanguageTag) {
  const translate = createTranslator(WINDOWS_INSTALL_MESSAGES, language);
  const withBlank = (text: string) => (text === '' ? '' : ` ${text}`);
  const values = {
    version: withBlank(version),
    installedVersion: withBlank(installedVersion),
  };
  return (key: keyof typeof WINDOWS_INSTALL_MESSAGES.en) => translate(key, values);
}

/**
 * Brings the app to its fixed place and starts it there; resolves when this process may end. Whatever
 * fails, and wherever the machine stops, a whole version is left.
 */
export async function bootstrapWindowsApp(options: WindowsInstallOptions): Promise<void> {
  const {
    plan,
    system,
    lock,
    language = 'en',
    onProgress = () => undefined,
    completionDelayMs = 2000,
  } = options;
  const { status, installed, sourceRoot, waitForPid, stagingRoot } = plan;
  const text = progressTexts(plan, language);
  // The process that had this one's number may have left its own.
  await system.remove(plan.confirmFile);

  if (status === 'redirect' || status === 'outdated') {
    onProgress({
      phase: status,
      percent: 100,
      title: text(`${status}.title`),
      message: text(`${status}.message`),
      detail: text(`${status}.detail`),
      stage: text('stage.fixedLocation'),
    });
    await system.wait(completionDelayMs);
    // A running app takes every try for the lock for another start.
    const isCutShort = appPutAside(installed, system) !== undefined;
    if (isCutShort && lock.take()) await quietly(undoInterruptedSwitch(plan, system));
    try {
      return await startInstalledApp(plan, system, lock);
    } catch {
      return bootstrapWindowsApp({ ...options, plan: { ...plan, status: 'update' } });
    }
  }

  if (isFolderOfUserFiles(sourceRoot, win32.dirname(installed.installParent))) {
    throw new WindowsInstallError('WINDOWS_INSTALL_AMONG_USER_FILES', sourceRoot);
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
    report('waiting', 5);
    await waitForWindowsProcessExit(waitForPid, plan, system);
  }
  if (!lock.take()) {
    throw new WindowsInstallError('WINDOWS_INSTALL_APP_RUNNING', 'Another Corvane is running.');
  }

  try {
    report('copying', 12);
    await quietly(undoInterruptedSwitch(plan, system));
    await copyPackage(plan, system);
    report('switching', 76);
    await switchToNewApp(plan, system);
  } catch (error) {
    await quietly(system.remove(stagingRoot));
    throw error;
  }

  report('starting', 88);
  try {
    await startInstalledApp(plan, system, lock);
  } catch (error) {
    await forgetPreparedUpdate(plan, system);
    await rollbackWindowsAppSwitch(plan, system);
    throw error;
  }

  await cleanupLegacyWindowsInstallation(plan, system);
  await removeSpareApps(plan.installed, system);
  onProgress({
    phase: 'complete',
    percent: 100,
    title: text(`complete.${status}Title`),
    message: text(`complete.${status}Message`),
    detail: text(waitForPid === undefined ? 'complete.manualDetail' : 'complete.automaticDetail'),
    stage: text('stage.complete'),
  });
  await system.wait(completionDelayMs);
}
