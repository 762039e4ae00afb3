import { writeFile } from 'node:fs/promises';
import { win32 } from 'node:path';
import { moveWhenFree } from '../../files.js';
import { WindowsInstallError } from './install-error.js';
import type { InstallSystem, StartedApp } from './install-system.js';
import { isSameWindowsPath, windowsInstalledAppPaths } from './layout.js';

export const WINDOWS_INSTALL_CONFIRM_ARGUMENT = '--corvane-install-confirm=';
/** Also those of the app's earlier names. */
export const WINDOWS_INSTALL_CONFIRM_ARGUMENTS: readonly string[] = [
  WINDOWS_INSTALL_CONFIRM_ARGUMENT,
  '--pallisk-install-confirm=',
  '--tessen-install-confirm=',
];

export function isInstallConfirmation(argument: string): boolean {
  return WINDOWS_INSTALL_CONFIRM_ARGUMENTS.some((prefix) => argument.startsWith(prefix));
}

const PATIENCE_MS = 30_000;
const POLL_MS = 100;

/** Empty unless the arguments name a file that an installation waits for: no other is ever written. */
export function windowsInstallConfirmationPath(
  args: readonly string[],
  { localAppData }: { readonly localAppData: string },
): string {
  const argument = args.find(isInstallConfirmation);
  if (argument === undefined || localAppData === '') return '';
  const file = win32.resolve(argument.slice(argument.indexOf('=') + 1));
  const { installParent } = windowsInstalledAppPaths({ localAppData });
  const isExpected =
    isSameWindowsPath(win32.dirname(file), installParent) &&
    /^\.launch-confirm-\d+\.json$/i.test(win32.basename(file));
  return isExpected ? file : '';
}

/** Tells the installation that waits for this version, and notes for later packages that it has started. */
export async function confirmWindowsAppLaunch({
  args,
  localAppData,
  execPath = process.execPath,
  system: { move, writeText } = { move: moveWhenFree, writeText: writeFile },
}: {
  readonly args: readonly string[];
  readonly localAppData: string;
  readonly execPath?: string;
  readonly system?: Pick<InstallSystem, 'move' | 'writeText'>;
}): Promise<void> {
  const file = windowsInstallConfirmationPath(args, { localAppData });
  if (file !== '') {
    const confirmation = { pid: process.pid, confirmedAt: new Date().toISOString() };
    await writeText(file, `${JSON.stringify(confirmation)}\n`);
  }
  // Not before: a version that cannot confirm gives way to the old one.
  const { executable, untriedStateFile, stateFile } = windowsInstalledAppPaths({ localAppData });
  if (localAppData !== '' && isSameWindowsPath(execPath, executable)) {
    // It is there at the first start alone. Should it stay, the next start tries again.
    await move(untriedStateFile, stateFile).catch(() => undefined);
  }
}

export async function waitForWindowsRelaunchConfirmation(
  confirmFile: string,
  app: StartedApp,
  { exists, wait }: Pick<InstallSystem, 'exists' | 'wait'>,
): Promise<void> {
  for (let waited = 0; !exists(confirmFile); waited += POLL_MS) {
    if (app.exitCode() !== null) {
      throw new WindowsInstallError(
        'WINDOWS_INSTALL_LAUNCH_FAILED',
        'The updated Corvane exited before startup confirmation.',
      );
    }
    if (waited >= PATIENCE_MS) {
      throw new WindowsInstallError(
        'WINDOWS_INSTALL_LAUNCH_TIMEOUT',
        'Timed out waiting for the updated Corvane to finish starting.',
      );
    }
    await wait(POLL_MS);
  }
}
