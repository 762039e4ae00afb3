import { BUILD_INFO } from '../build-info.js';
import type { EndOptions } from '../server/orderly-end.js';
import type { ViewMode } from '../types/preferences.js';
import type { UpdateStatus } from '../types/update-status.js';
import { type DesktopConfig, normalizeDesktopConfig } from './configuration/config.js';
import type { DesktopOpenRequest } from './links/deep-links.js';
import type { HomeErrorState } from './pages/home-error.js';
import type { SettingsCenter } from './settings/settings-center.js';
import type { Page, Shell, ShellView, ShellWindow } from './shell/types.js';
import type { TelemetryActivityTracker } from './telemetry/activity-sampler.js';
import type { TelemetryClient } from './telemetry/client.js';
import type { TelemetryUploadScheduler } from './telemetry/upload-scheduler.js';
import type { UpdateCheckScheduler } from './updates/check-schedule.js';
import type { DesktopUpdateController } from './updates/controller.js';
import { desktopUpdatesEnabled } from './updates/development-handoff.js';
import type { UpdateResult } from './updates/look-for-update.js';

/** The server of the open repository. */
export interface DesktopServerHandle {
  /** The worktree that is served. */
  readonly repoRoot: string;
  readonly host: string;
  readonly port: number;
  readonly url: string;
  readonly repoId: string;
  readonly repoName: string;
  readonly worktreeId: string;
  readonly worktreeName: string;
  /** The primary worktree, under which the repository is stored. */
  readonly repositoryRoot: string;
  readonly commonDir: string;
  updateDesktopPreferences(preferences: unknown): void;
  close(options?: EndOptions): Promise<void>;
}

/** All that the process remembers while it runs. */
interface DesktopState {
  readonly shell: Shell;
  readonly updatesEnabled: boolean;

  mainWindow: ShellWindow | null;
  /**
   * Adds keys, navigation and settings to each new main window, and builds the menu anew. These lead
   * back to window and workspace, which cannot import them; the start puts them here.
   */
  equipMainWindow: (window: ShellWindow) => void;
  rebuildMenu: () => void;
  /** Null also while one repository gives way to another. */
  activeServer: DesktopServerHandle | null;
  /** When the server that was closed last has finished its changes. */
  lastServerEnd: Promise<void>;
  /** Settles when all that shared links change in repositories is done. */
  linkChanges: Promise<unknown>;
  /** As last read or written: every write of the configuration answers the next value. */
  desktopRepositoryState: DesktopConfig;

  settingsCenter: SettingsCenter | null;
  /** The settings pages whose keys are routed already. */
  readonly settingsBridges: WeakSet<Page>;
  /** Covers the window while a repository is opened, switched or closed. */
  repositoryTransitionView: ShellView | null;
  /** From the progress page until workbench or home page are shown: no other repository may open. */
  isRepositoryTransitioning: boolean;
  isRepositoryPanelOpen: boolean;
  currentHomeErrorState: HomeErrorState | null;
  /** The home page has told the user to set up Git. */
  isGitMissing: boolean;

  /** The first repository was opened, or the home page is shown. */
  isDesktopReady: boolean;
  /** What the app was asked to open before that; a newer request replaces it. */
  pendingDesktopOpenRequest: DesktopOpenRequest | null;
  /** Never cleared again. */
  isQuitting: boolean;
  /** Settles when it is decided whether the app quits: its text is saved first, or its user asked. */
  quitDecision: Promise<unknown> | null;
  /** What the next start shall open: somebody asked for the app after that, and got none. */
  nextStart: readonly string[] | null;
  /** The quit has no steps left that could lose something: the process may end at any time. */
  isEverythingClosed: boolean;

  updateController: DesktopUpdateController | null;
  updateCheckScheduler: UpdateCheckScheduler<UpdateResult> | null;
  desktopUpdateStatus: UpdateStatus;

  telemetryClient: TelemetryClient | null;
  telemetryActivityTracker: TelemetryActivityTracker | null;
  telemetryUploadScheduler: TelemetryUploadScheduler | null;
  /** The page's view mode, as it last told. */
  telemetryMode: ViewMode;
  usageAnalyticsEnabled: boolean;
}

/** Any module of the app reads it. It exists from `beginState` on, so none reads it while loading. */
export let state: DesktopState;

/** Begins with nothing open. */
export function beginState(shell: Shell): void {
  state = {
    shell,
    updatesEnabled: desktopUpdatesEnabled({ buildInfo: BUILD_INFO, isPackaged: shell.packaged }),
    mainWindow: null,
    equipMainWindow: () => undefined,
    rebuildMenu: () => undefined,
    activeServer: null,
    lastServerEnd: Promise.resolve(),
    linkChanges: Promise.resolve(),
    desktopRepositoryState: normalizeDesktopConfig(null, { newInstall: true }),
    settingsCenter: null,
    settingsBridges: new WeakSet(),
    repositoryTransitionView: null,
    isRepositoryTransitioning: false,
    isRepositoryPanelOpen: false,
    currentHomeErrorState: null,
    isGitMissing: false,
    isDesktopReady: false,
    pendingDesktopOpenRequest: null,
    isQuitting: false,
    quitDecision: null,
    nextStart: null,
    isEverythingClosed: false,
    updateController: null,
    updateCheckScheduler: null,
    desktopUpdateStatus: { state: 'idle', message: '' },
    telemetryClient: null,
    telemetryActivityTracker: null,
    telemetryUploadScheduler: null,
    telemetryMode: 'preview',
    usageAnalyticsEnabled: false,
  };
}

/** The main window, unless it is gone or just going. */
export function liveMainWindow(): ShellWindow | null {
  return state.mainWindow?.destroyed() === false ? state.mainWindow : null;
}

/** A repository is shown, and stays: commands may go to its page. The home page may lie over an open one. */
export function isWorkbenchActive(): boolean {
  const isCovered = liveMainWindow()?.page.url().startsWith('data:');
  return state.activeServer !== null && !state.isRepositoryTransitioning && !isCovered;
}
