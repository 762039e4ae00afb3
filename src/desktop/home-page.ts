import { preferredSystemLanguages } from './localization.js';
import { type HomeErrorState, localizeDesktopHomeError } from './main-localization.js';
import { closeActiveServer } from './server.js';
import { desktopHomeHtml, htmlDataUrl } from './start-pages.js';
import { liveMainWindow, state } from './state.js';
import { APP_NAME } from './text.js';
import { hideRepositoryTransitionView, setRepositoryTransitioning } from './transition-view.js';
import { ensureMainWindow } from './window.js';

interface HomePageOptions {
  /** Why it is shown instead of a repository. */
  readonly errorState?: HomeErrorState | null;
  /** Otherwise an open repository stays open behind it. */
  readonly closeActiveRepository?: boolean;
}

/** Ends every transition. */
export async function showHomePage({
  errorState = null,
  closeActiveRepository = true,
}: HomePageOptions = {}): Promise<void> {
  if (state.isQuitting) return;
  state.isRepositoryPanelOpen = false;
  state.currentHomeErrorState = errorState;
  ensureMainWindow();
  state.settingsCenter?.hide();
  hideRepositoryTransitionView();
  await loadDesktopHomePage();
  const isClosed = closeActiveRepository ? closeActiveServer() : null;
  setRepositoryTransitioning(false);
  await isClosed;
}

async function loadDesktopHomePage(): Promise<void> {
  const { shell, currentHomeErrorState, desktopRepositoryState } = state;
  const { preferences } = desktopRepositoryState;
  const html = desktopHomeHtml({
    checks: [{ id: 'git-command', label: 'Git', status: 'ok', message: '' }],
    errorMessage: localizeDesktopHomeError(currentHomeErrorState, preferences, { app: shell }),
    preferences,
    systemLanguages: preferredSystemLanguages(shell),
    isMac: Boolean(shell.mac),
  });
  const window = liveMainWindow();
  await window?.page.load(htmlDataUrl(html));
  if (window?.destroyed() === false) window.set({ title: APP_NAME });
}

/** Shows a home page in the language that is chosen now; answers whether there was one. */
export async function reloadDesktopHomeForLanguage(): Promise<boolean> {
  if (!liveMainWindow() || state.activeServer || state.isRepositoryTransitioning) return false;
  await loadDesktopHomePage();
  return true;
}
