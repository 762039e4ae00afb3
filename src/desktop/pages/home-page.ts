import { createTranslator } from '../../../public/i18n.js';
import { runExternalCommand } from '../../server/external-command.js';
import { GIT_ENVIRONMENT_MESSAGES, gitChecks, githubLoginCheck } from '../git-environment.js';
import { closeActiveServer } from '../repository/server.js';
import { type DesktopServerHandle, isWorkbenchActive, liveMainWindow, state } from '../state.js';
import { APP_NAME, desktopLanguage } from '../texts/current-text.js';
import { preferredSystemLanguages } from '../texts/language.js';
import { createApplicationTranslator } from '../texts/translators.js';
import { ensureMainWindow } from '../window/window.js';
import { type HomeErrorState, localizeDesktopHomeError } from './home-error.js';
import { runInPage } from './run-in-page.js';
import {
  desktopHomeHtml,
  hasGit,
  homeCheckHtml,
  type HomePageCheck,
  htmlDataUrl,
} from './start-pages.js';
import { hideRepositoryTransitionView, setRepositoryTransitioning } from './transition-view.js';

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
  await loadDesktopHomePage(closeActiveRepository ? null : state.activeServer);
  const isClosed = closeActiveRepository ? closeActiveServer() : null;
  setRepositoryTransitioning(false);
  await isClosed;
}

const REPLACE_CHECK_FUNCTION = `(id, html) => {
  const row = document.querySelector('[data-check="' + id + '"]');
  if (row) row.outerHTML = html;
}`;

async function loadDesktopHomePage(openBehind: DesktopServerHandle | null): Promise<void> {
  const { shell, currentHomeErrorState, desktopRepositoryState } = state;
  const { preferences } = desktopRepositoryState;
  const language = desktopLanguage();
  const translate = createApplicationTranslator(preferences, { app: shell });
  const githubCheck = githubLoginCheck({ language });
  const pendingCheck: HomePageCheck = {
    id: 'github-login',
    label: createTranslator(GIT_ENVIRONMENT_MESSAGES, language)('github.login'),
    status: '',
    message: translate('home.preparingChecks'),
    isPending: true,
  };
  const checks = await gitChecks({ language });
  state.isGitMissing = !hasGit(checks);
  const html = desktopHomeHtml({
    checks: [...checks, pendingCheck],
    errorMessage: localizeDesktopHomeError(currentHomeErrorState, preferences, { app: shell }),
    openRepository: openBehind?.repoName ?? '',
    preferences,
    systemLanguages: preferredSystemLanguages(shell),
    isMac: Boolean(shell.mac),
  });
  const window = liveMainWindow();
  if (!window || !(await window.page.load(htmlDataUrl(html))) || window.destroyed()) return;
  window.set({ title: APP_NAME });
  // The page does not wait for GitHub, which may be out of reach.
  void githubCheck
    .then((check) =>
      runInPage(window.page, REPLACE_CHECK_FUNCTION, [check.id, homeCheckHtml(check, translate)]),
    )
    .catch(() => undefined);
}

/** Shows a home page in the language that is chosen now; answers whether there was one. */
export async function reloadDesktopHomeForLanguage(): Promise<boolean> {
  if (!liveMainWindow() || isWorkbenchActive() || state.isRepositoryTransitioning) return false;
  await loadDesktopHomePage(state.activeServer);
  return true;
}

async function hasDeveloperTools(): Promise<boolean> {
  return runExternalCommand('xcode-select', ['--print-path']).then(
    () => true,
    () => false,
  );
}

/** Who is told to set up Git goes away for that, and comes back to try again. */
export async function noticeGit(): Promise<void> {
  if (!state.isGitMissing) return;
  // macOS answers every call of a missing Git with a dialog, after which the user comes back again.
  if (state.shell.mac && !(await hasDeveloperTools())) return;
  if (!hasGit(await gitChecks())) return;
  state.currentHomeErrorState = null;
  await reloadDesktopHomeForLanguage();
}
