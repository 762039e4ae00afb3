import { win32 } from 'node:path';
import { isRecord } from '../../../../public/json-value.js';
import { isCorvaneLink } from '../../../product-identity.js';
import { compareAppVersions } from '../../../versions.js';
import { appPutAside } from './app-switch.js';
import { isInstallConfirmation } from './install-confirmation.js';
import type { InstallSystem } from './install-system.js';
import {
  shouldBootstrapWindowsApp,
  type WindowsAppProcess,
  windowsInstalledAppPaths,
  type WindowsInstallation,
} from './layout.js';
import { windowsUpdateWaitProcessId, withoutWindowsUpdateArguments } from './update-arguments.js';

/** What a package does that was started outside the app's fixed place. */
export interface WindowsInstallPlan {
  /** The last two start what is installed, the same version or a newer one, and replace it only if it ends. */
  readonly status: 'install' | 'update' | 'redirect' | 'outdated';
  readonly version: string;
  readonly processId: number;
  /** The last one that started; empty where there is none, or none that could start again. */
  readonly installedVersion: string;
  /** Passed on to the installed app. */
  readonly args: readonly string[];
  /** The app that asked for the update, which has to end first. */
  readonly waitForPid?: number;
  /** The folder of the package. */
  readonly sourceRoot: string;
  readonly installed: WindowsInstallation;
  /** The new copy, before it takes its place. */
  readonly stagingRoot: string;
  /** What was installed, until the new version has started. */
  readonly previousRoot: string;
  /** Written by the new version once it has started. */
  readonly confirmFile: string;
  /** What this installation replaces under an earlier name of the app. */
  readonly legacy?: WindowsInstallation;
}

export type WindowsBootstrapPlan = { readonly status: 'current' } | WindowsInstallPlan;

type Reader = Pick<InstallSystem, 'exists' | 'list' | 'readText'>;

/** Of the last version that started. Empty where it could not start again: a package repairs it then. */
function readWindowsInstalledVersion(installation: WindowsInstallation, system: Reader): string {
  const { executable, stateFile, untriedStateFile } = installation;
  const isInPlace = system.exists(executable) && !system.exists(untriedStateFile);
  if (!isInPlace && !appPutAside(installation, system)) return '';
  try {
    const state: unknown = JSON.parse(system.readText(stateFile));
    return isRecord(state) && typeof state['version'] === 'string' ? state['version'] : '';
  } catch {
    return '';
  }
}

function planStatus(
  version: string,
  installedVersion: string,
  found: { readonly isInstalled: boolean; readonly isLegacy: boolean },
): WindowsInstallPlan['status'] {
  if (found.isLegacy) return 'update';
  if (!found.isInstalled) return 'install';
  if (version === '' || installedVersion === '') return 'update';
  const order = compareAppVersions(version, installedVersion);
  if (order === 0) return 'redirect';
  return order < 0 ? 'outdated' : 'update';
}

export interface WindowsBootstrapOptions extends WindowsAppProcess {
  readonly args: readonly string[];
  readonly processId: number;
  readonly version: string;
  readonly system: Reader;
}

export function windowsAppBootstrapPlan({
  args: givenArgs,
  processId,
  version,
  system,
  ...app
}: WindowsBootstrapOptions): WindowsBootstrapPlan {
  if (!shouldBootstrapWindowsApp(app)) return { status: 'current' };
  const { legacyInstallations, ...installed } = windowsInstalledAppPaths(app);
  const isInstalled =
    system.exists(installed.installRoot) || appPutAside(installed, system) !== undefined;
  const legacy = isInstalled
    ? undefined
    : legacyInstallations.find(({ installRoot }) => system.exists(installRoot));
  const installedVersion = readWindowsInstalledVersion(legacy ?? installed, system);
  const waitForPid = windowsUpdateWaitProcessId(givenArgs);
  // An app that an earlier installation started still has that one's confirmation among its arguments.
  const args = withoutWindowsUpdateArguments(givenArgs).filter(
    (argument) => !isInstallConfirmation(argument),
  );
  const beside = (name: string) => win32.join(installed.installParent, name);
  return {
    status: planStatus(version, installedVersion, { isInstalled, isLegacy: legacy !== undefined }),
    version,
    processId,
    installedVersion,
    // The app that ends has opened its link already.
    args: waitForPid === null ? args : args.filter((argument) => !isCorvaneLink(argument)),
    ...(waitForPid !== null && { waitForPid }),
    sourceRoot: win32.dirname(app.execPath),
    installed,
    stagingRoot: beside(`.installing-${processId}`),
    previousRoot: beside(`.previous-${processId}`),
    confirmFile: beside(`.launch-confirm-${processId}.json`),
    ...(legacy && { legacy }),
  };
}

/** A package that the user started changes nothing while the app runs; an update waits for its end. */
export function windowsBootstrapNeedsExclusiveLock(plan: WindowsBootstrapPlan): boolean {
  const replaces = plan.status === 'install' || plan.status === 'update';
  return replaces && plan.waitForPid === undefined;
}
