import { setTimeout as wait } from 'node:timers/promises';
import { state } from '../state.js';
import { APP_NAME } from '../texts/current-text.js';
import { ensureMainWindow } from '../window/window.js';
import { desktopPageBackgroundColor, type ProgressTexts } from './start-pages.js';
import {
  progressPageUrl,
  setRepositoryTransitioning,
  showRepositoryTransitionView,
} from './transition-view.js';

/** What takes no longer than this needs no page that tells of it. */
const SHORT_WAIT_MS = 250;

async function isSoon(event: Promise<unknown> | undefined): Promise<boolean> {
  if (!event) return false;
  const settled = event.then(
    () => true,
    () => true,
  );
  return Promise.race([settled, wait(SHORT_WAIT_MS, false)]);
}

/**
 * Covers the window while a repository comes or goes; no other one may open until the workbench or
 * the home page is shown. `prepared` settles when there is something to show instead.
 */
export async function showProgressPage(
  texts: Required<ProgressTexts>,
  prepared?: Promise<unknown>,
): Promise<void> {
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
    // It has to take the place of the old page then, which costs more than a quick change itself.
    // Nobody waits for it: what comes next may be there before this page is.
    if (!(await isSoon(prepared))) void window.page.load(progressPageUrl(texts));
  }
  if (!window.destroyed()) window.set({ title: `${APP_NAME} - ${texts.title}` });
}
