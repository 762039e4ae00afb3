import { win32 } from 'node:path';
import { WindowsInstallError } from './install-error.js';
import type { WindowsInstallPlan } from './install-plan.js';
import type { InstallSystem } from './install-system.js';
import { WINDOWS_EXECUTABLE, WINDOWS_INSTALL_STATE, type WindowsInstallation } from './layout.js';

// How a version takes the place of another one. A machine can stop anywhere, so the folders alone tell
// the next package what it finds:
//
// in the app's place         it is                         what was put aside is
// -------------------------  ----------------------------  -----------------------------
// nothing                    cut short between two moves   the last version that started
// an app, its state inside   a version that never started  the last version that started
// an app without one         a version that has started    rubbish

const PREVIOUS_EXECUTABLES = ['Pallisk.exe', 'Tessen.exe'];

export async function quietly(work: Promise<unknown>): Promise<void> {
  await work.catch(() => undefined);
}

const PUT_ASIDE = /^\.previous-\d+$/;
/** Who shuts the machine down right after quitting leaves one of them, as large as the app. */
const SPARE_APP = /^\.(?:previous|installing)-\d+$|\.partial$/;

function foldersBesideApp(
  { installParent }: WindowsInstallation,
  { list }: Pick<InstallSystem, 'list'>,
  kind: RegExp,
): readonly string[] {
  const names = list(installParent).filter((name) => kind.test(name));
  return names.map((name) => win32.join(installParent, name));
}

/** Undefined where none waits to come back. */
export function appPutAside(
  installed: WindowsInstallation,
  system: Pick<InstallSystem, 'exists' | 'list'>,
): string | undefined {
  const hasStarted =
    system.exists(installed.installRoot) && !system.exists(installed.untriedStateFile);
  if (hasStarted) return undefined;
  return foldersBesideApp(installed, system, PUT_ASIDE).find((folder) =>
    system.exists(win32.join(folder, WINDOWS_EXECUTABLE)),
  );
}

/** Once the app in its place has started nobody needs the others. What is held goes another time. */
export async function removeSpareApps(
  installed: WindowsInstallation,
  system: InstallSystem,
): Promise<void> {
  for (const folder of foldersBesideApp(installed, system, SPARE_APP)) {
    // The program first: without it the rest is never taken for an app.
    const program = win32.join(folder, WINDOWS_EXECUTABLE);
    await quietly(system.remove(program).then(() => system.remove(folder)));
  }
}

/** Where an installation was cut short, the last version that started comes back; the rest is rubbish. */
export async function undoInterruptedSwitch(
  plan: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const previousRoot = appPutAside(plan.installed, system);
  if (previousRoot) await rollbackWindowsAppSwitch({ ...plan, previousRoot }, system);
  await removeSpareApps(plan.installed, system);
}

/** The copy gets its name as a whole: half of an app would count as one. */
async function copyApp(
  from: string,
  to: string,
  system: InstallSystem,
  complete: (copy: string) => Promise<void> = async () => undefined,
): Promise<void> {
  const copy = `${to}.partial`;
  await system.remove(copy);
  try {
    await system.copyFolder(from, copy);
    await complete(copy);
    // Waits for antivirus programs, which look at the new files.
    await system.move(copy, to);
  } finally {
    await quietly(system.remove(copy));
  }
}

/** Puts the new version beside the app: all that takes long is done while that is still in its place. */
export async function copyPackage(
  { version, sourceRoot, installed, stagingRoot }: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  await system.makeFolder(installed.installParent);
  await system.remove(stagingRoot);
  await copyApp(sourceRoot, stagingRoot, system, async (copy) => {
    for (const name of PREVIOUS_EXECUTABLES) await system.remove(win32.join(copy, name));
    const state = { version, installedAt: new Date().toISOString() };
    await system.writeText(
      `${copy}/${WINDOWS_INSTALL_STATE}`,
      `${JSON.stringify(state, null, 2)}\n`,
    );
  });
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
      await copyApp(previousRoot, installRoot, system);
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

export async function switchToNewApp(
  plan: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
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
export async function rollbackWindowsAppSwitch(
  plan: WindowsInstallPlan,
  system: InstallSystem,
): Promise<void> {
  const { installed, stagingRoot, previousRoot } = plan;
  try {
    if (system.exists(installed.installRoot)) await system.move(installed.installRoot, stagingRoot);
  } catch (error) {
    // After a first installation there is nothing to bring back, and the next one replaces the rest.
    if (!system.exists(previousRoot)) return;
    throw recoveryRequired(previousRoot, error);
  }
  await restorePreviousApp(plan, system);
  await quietly(system.remove(stagingRoot));
}
