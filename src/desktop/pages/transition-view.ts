import type { ShellView } from '../shell/types.js';
import { liveMainWindow, state } from '../state.js';
import { preferredSystemLanguages } from '../texts/language.js';
import { coverWindow } from '../window/cover-window.js';
import { desktopProgressHtml, htmlDataUrl, type ProgressTexts } from './start-pages.js';

export function setRepositoryTransitioning(isTransitioning: boolean): void {
  state.isRepositoryTransitioning = isTransitioning;
  state.rebuildMenu();
}

export function progressPageUrl(texts: ProgressTexts): string {
  const { shell, desktopRepositoryState } = state;
  return htmlDataUrl(
    desktopProgressHtml({
      ...texts,
      preferences: desktopRepositoryState.preferences,
      systemLanguages: preferredSystemLanguages(shell),
      isMac: Boolean(shell.mac),
    }),
  );
}

/** Lays the progress page over the whole window; answers whether it is there and still wanted. */
export async function showRepositoryTransitionView(texts: ProgressTexts): Promise<boolean> {
  hideRepositoryTransitionView();
  if (!liveMainWindow()) return false;
  const view = state.shell.createView();
  state.repositoryTransitionView = view;
  const isShown = await layOver(view, texts).catch(() => false);
  if (isShown) return state.repositoryTransitionView === view;
  if (state.repositoryTransitionView === view) state.repositoryTransitionView = null;
  view.close();
  return false;
}

async function layOver(view: ShellView, texts: ProgressTexts): Promise<boolean> {
  const isLoaded = await view.page.load(progressPageUrl(texts));
  const window = liveMainWindow();
  // The load may have taken longer than what it was for.
  if (!isLoaded || !window || state.repositoryTransitionView !== view) return false;
  window.addView(view);
  resizeRepositoryTransitionView();
  await view.page.nextPaint();
  return true;
}

/** Both answer whether there was a view. */
export function resizeRepositoryTransitionView(): boolean {
  const window = liveMainWindow();
  const view = state.repositoryTransitionView;
  if (!window || !view) return false;
  coverWindow(window, view);
  return true;
}

export function hideRepositoryTransitionView(): boolean {
  const view = state.repositoryTransitionView;
  if (!view) return false;
  state.repositoryTransitionView = null;
  try {
    liveMainWindow()?.removeView(view);
  } catch {
    // A window that shuts down may have let go of it already.
  }
  view.close();
  return true;
}
