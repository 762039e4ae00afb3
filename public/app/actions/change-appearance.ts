import {
  normalizeUserPreferences,
  shouldRebuildFileTreeForPreferences,
} from '../../settings-preferences.js';
import { nextTheme, writeThemePreference } from '../../theme-preference.js';
import { type DesktopPreferences, localeFromChoices, t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { showCopyToast } from '../core/toast.js';
import { hideUiTooltip } from '../core/tooltips.js';
import { documentMermaidDiagrams, sourceMermaidDiagrams } from '../document/controllers.js';
import { forgetLateParts } from '../document/late-parts.js';
import { currentAppearance, drawAppearance } from '../frame/appearance.js';
import {
  currentDocumentOutlineWidth,
  setDocumentOutlineCollapsed,
  setDocumentOutlineWidth,
} from '../frame/layout.js';
import { renderTree } from '../sidebar/tree.js';
import { flushWorkbenchSessionPreference } from './leave-page.js';
import { resetRemoteSyncPolling } from './publishing/remote-check.js';
import { saveWholePage } from './writing/save.js';

export function applyAppearancePreferences(preferences: unknown): void {
  drawAppearance(preferences);
  documentMermaidDiagrams.rerender();
  sourceMermaidDiagrams.rerender();
  state.sourceEditor?.setTheme(state.theme);
  forgetLateParts();
}

export function toggleWebTheme(): void {
  if (state.desktopPreferencesAvailable) return;
  const colorMode = writeThemePreference(nextTheme(state.theme));
  applyAppearancePreferences({ ...currentAppearance(), colorMode });
  // It still shows what the button did before.
  hideUiTooltip();
}

export function handleSystemColorSchemeChange(): void {
  if (state.colorMode === 'system') applyAppearancePreferences(currentAppearance());
}

async function reloadInOtherLanguage(): Promise<void> {
  try {
    await saveWholePage();
  } catch {
    showCopyToast(t('error.localeReload'));
    return;
  }
  flushWorkbenchSessionPreference();
  window.location.reload();
}

/** The user saved the settings of the desktop app. Another language needs another page. */
export function applyDesktopPreferences(preferences: DesktopPreferences): void {
  const { resolvedLanguage, language, documentOutlineCollapsed, documentOutlineWidth } =
    preferences;
  if (localeFromChoices(resolvedLanguage, language) !== state.locale) {
    void reloadInOtherLanguage();
    return;
  }
  const rebuildsTree = shouldRebuildFileTreeForPreferences(currentAppearance(), preferences);
  state.desktopPreferences = { ...preferences };
  applyAppearancePreferences(preferences);
  const { gitRemoteCheckIntervalMinutes } = normalizeUserPreferences(preferences);
  if (gitRemoteCheckIntervalMinutes !== state.gitRemoteCheckIntervalMinutes) {
    state.gitRemoteCheckIntervalMinutes = gitRemoteCheckIntervalMinutes;
    resetRemoteSyncPolling();
  }
  if (rebuildsTree) renderTree();
  if (
    typeof documentOutlineCollapsed === 'boolean' &&
    documentOutlineCollapsed !== state.documentOutlineCollapsed
  ) {
    setDocumentOutlineCollapsed(documentOutlineCollapsed, { persist: false });
  }
  if (
    typeof documentOutlineWidth === 'number' &&
    documentOutlineWidth !== currentDocumentOutlineWidth()
  ) {
    setDocumentOutlineWidth(documentOutlineWidth, { persist: false });
  }
}
