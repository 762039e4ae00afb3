import { textProperty } from '../../../server/external-command.js';
import { runInPage } from '../../pages/run-in-page.js';
import { htmlDataUrl } from '../../pages/start-pages.js';
import { shellPlatform } from '../../shell/platform.js';
import type { ShellWindow } from '../../shell/types.js';
import { state } from '../../state.js';
import { APP_NAME, desktopLanguage, desktopText } from '../../texts/current-text.js';
import { errorText } from '../../texts/error-text.js';
import type { ApplicationMessageKey } from '../../texts/translators.js';
import {
  windowsAppBootstrapPlan,
  type WindowsBootstrapPlan,
  windowsBootstrapNeedsExclusiveLock,
  type WindowsInstallPlan,
} from './install-plan.js';
import { showInstallProgressScript, windowsInstallProgressHtml } from './install-progress.js';
import { installSystem } from './install-system.js';
import { bootstrapWindowsApp, type InstanceLock, type WindowsInstallProgress } from './install.js';
import { isPortableWindowsApp } from './layout.js';

type FailedPlan = { readonly status: 'error'; readonly error: unknown };

/** What this start has to do before, or instead of, opening the app. */
export function prepareWindowsAppInstall(): WindowsBootstrapPlan | FailedPlan {
  const { shell } = state;
  try {
    return windowsAppBootstrapPlan({
      platform: shellPlatform(shell),
      isPackaged: shell.packaged,
      portable: isPortableWindowsApp(process.env),
      execPath: process.execPath,
      localAppData: process.env['LOCALAPPDATA'] ?? '',
      args: shell.argv.slice(1),
      processId: process.pid,
      version: shell.version,
      system: installSystem(shell.files),
    });
  } catch (error) {
    return { status: 'error', error };
  }
}

async function endWithErrorBox(title: ApplicationMessageKey, text: string): Promise<void> {
  await state.shell.errorBox(desktopText(title), text);
  state.shell.exit(1);
}

async function endForRunningApp({ waitForPid }: WindowsInstallPlan): Promise<void> {
  // An update that a quit began stays ready for the next one.
  if (waitForPid !== undefined) return state.shell.exit(0);
  return endWithErrorBox('windows.quitRunningTitle', desktopText('windows.quitRunningDetail'));
}

/** What is left after a failure, and how the user goes on. */
function windowsInstallFailureCopy(plan: WindowsInstallPlan, error: unknown): readonly string[] {
  if (textProperty(error, 'code') === 'WINDOWS_INSTALL_RECOVERY_REQUIRED') {
    const backup = desktopText('windows.backupPreserved', { path: plan.previousRoot });
    return [desktopText('windows.switchFailed'), backup];
  }
  if (plan.status === 'install') {
    return [desktopText('windows.installIncomplete'), desktopText('windows.noPreviousInstall')];
  }
  const isPortable = plan.waitForPid === undefined;
  return [
    desktopText(isPortable ? 'windows.restoredPortable' : 'windows.restoredStartMenu'),
    desktopText('windows.previousAvailable'),
  ];
}

interface ProgressWindow {
  readonly window: ShellWindow;
  /** Only tells: an installation goes on whatever becomes of its window. */
  readonly show: (progress: WindowsInstallProgress) => void;
}

function openProgressWindow({ version, status: mode }: WindowsInstallPlan): ProgressWindow {
  const window = state.shell.createWindow({
    title: APP_NAME,
    background: '#f8fafc',
    width: 520,
    height: 320,
    fixed: true,
  });
  // A key could close it, and a Windows that shuts down would end the installation halfway.
  window.onClose(() => false);
  const html = windowsInstallProgressHtml({ version, mode, language: desktopLanguage() });
  const isLoaded = window.page.load(htmlDataUrl(html));
  isLoaded.then(() => window.destroyed() || window.show()).catch(() => undefined);
  window.set({ progress: 0.03 });
  return {
    window,
    show(progress) {
      if (window.destroyed()) return;
      window.set({ progress: progress.percent / 100 });
      const script = `() => ${showInstallProgressScript(progress)}`;
      // Before that the page hears nothing.
      isLoaded.then(() => runInPage(window.page, script)).catch(() => undefined);
    },
  };
}

async function showFailure(
  { window, show }: ProgressWindow,
  plan: WindowsInstallPlan,
  error: unknown,
): Promise<void> {
  const [message = '', detail = ''] = windowsInstallFailureCopy(plan, error);
  show({
    phase: 'error',
    percent: 100,
    title: desktopText('windows.updateFailedTitle'),
    message,
    detail,
    stage: desktopText('windows.updateFailedStage'),
  });
  const owner = window.destroyed() ? undefined : window;
  owner?.set({ progress: null });
  const box = {
    type: 'error',
    message: desktopText('windows.updateFailed'),
    detail: [message, detail, errorText(error)].join('\n\n'),
    buttons: [desktopText('dialog.close')],
  } as const;
  await state.shell.messageBox(box, owner);
}

function instanceLock(): InstanceLock {
  const { shell } = state;
  let isHeld = false;
  return {
    take() {
      isHeld ||= shell.lockInstance();
      return isHeld;
    },
    release() {
      if (isHeld) shell.unlockInstance();
      isHeld = false;
    },
  };
}

/** Installs, or starts what is installed, and ends the process. */
export async function runWindowsAppInstall(plan: WindowsInstallPlan | FailedPlan): Promise<void> {
  const { shell } = state;
  if (plan.status === 'error') {
    await shell.ready();
    const text = `${desktopText('windows.prepareFailedDetail')}\n\n${errorText(plan.error)}`;
    return endWithErrorBox('windows.prepareFailedTitle', text);
  }

  // Before anything else: no other start may come in between.
  const lock = instanceLock();
  const mayRun = !windowsBootstrapNeedsExclusiveLock(plan) || lock.take();
  await shell.ready();
  if (!mayRun) return endForRunningApp(plan);

  const progressWindow = openProgressWindow(plan);
  try {
    await bootstrapWindowsApp({
      plan,
      system: installSystem(shell.files),
      lock,
      language: desktopLanguage(),
      onProgress: progressWindow.show,
    });
    shell.exit(0);
  } catch (error) {
    // Whoever reads what failed may start the app meanwhile.
    lock.release();
    const code = textProperty(error, 'code');
    if (code === 'WINDOWS_INSTALL_APP_RUNNING') return endForRunningApp(plan);
    if (code === 'WINDOWS_INSTALL_AMONG_USER_FILES') {
      const text = desktopText('windows.ownFolderDetail', { folder: plan.sourceRoot });
      return endWithErrorBox('windows.ownFolderTitle', text);
    }
    await showFailure(progressWindow, plan, error);
    shell.exit(1);
  }
}
