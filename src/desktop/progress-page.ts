import { desktopPageBackgroundColor, type ProgressTexts } from './start-pages.js';
import { state } from './state.js';
import { APP_NAME } from './text.js';
import {
  progressPageUrl,
  setRepositoryTransitioning,
  showRepositoryTransitionView,
} from './transition-view.js';
import { ensureMainWindow } from './window.js';

/**
 * Covers the window while a repository comes or goes; no other one may open until the workbench or
 * the home page is shown.
 */
export async function showProgressPage(texts: Required<ProgressTexts>): Promise<void> {
  if (state.isQuitting) return;
  const window = ensureMainWindow();
  const { shell, desktopRepositoryState } = state;
  state.settingsCenter?.hide();
  setRepositoryTransitioning(true);
  window.set({
    background: desktopPageBackgroundColor(desktopRepositoryState.preferences, {
      systemDark: shell.systemDark(),
    }),
  });
  if (!(await showRepositoryTransitionView(texts))) {
    // Nobody waits for it: what comes next may be there before this page is.
    void window.page.load(progressPageUrl(texts));
  }
  if (!window.destroyed()) window.set({ title: `${APP_NAME} - ${texts.title}` });
}
