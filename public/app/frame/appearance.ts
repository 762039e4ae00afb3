import type { UserPreferences } from '../../../src/types/preferences.js';
import {
  effectiveColorScheme,
  isRecord,
  normalizeUserPreferences,
  shouldRebuildFileTreeForPreferences,
} from '../../settings-preferences.js';
import { nextTheme, writeThemePreference } from '../../theme-preference.js';
import { documentMermaidDiagrams } from '../document/controllers.js';
import { elements } from '../core/elements.js';
import {
  isThemeMigrationPending,
  localeFromChoices,
  systemColorSchemeQuery,
  t,
} from '../core/start-values.js';
import { state } from '../core/state.js';
import { scheduleAnchoredSourceLineGutterSync } from '../document/gutter.js';
import { forgetLateParts } from '../document/late-parts.js';
import { renderTree } from '../sidebar/tree.js';
import { flushWorkbenchSessionPreference } from '../core/session.js';
import {
  currentDocumentOutlineWidth,
  setDocumentOutlineCollapsed,
  setDocumentOutlineWidth,
} from './layout.js';
import { persistAppPreference } from '../core/preferences.js';
import { hideUiTooltip, setUiTooltip } from '../core/tooltips.js';

export function applyAppearancePreferences(preferences: unknown): void {
  const normalized = normalizeUserPreferences(preferences);
  state.colorMode = normalized.colorMode;
  state.documentFont = normalized.documentFont;
  state.documentFontSize = normalized.documentFontSize;
  state.fileTreeMode = normalized.fileTreeMode;
  state.showDocumentTitles = normalized.showDocumentTitles;
  state.theme = effectiveColorScheme(state.colorMode, {
    systemDark: systemColorSchemeQuery?.matches ?? false,
  });

  const root = document.documentElement;
  root.dataset['theme'] = state.theme;
  root.dataset['documentFont'] = state.documentFont;
  root.style.colorScheme = state.theme;
  root.style.setProperty('--document-font-size', `${state.documentFontSize}px`);
  updateThemeToggle();
  documentMermaidDiagrams.rerender();
  forgetLateParts();
  scheduleAnchoredSourceLineGutterSync();
}

/** The colours that the page once kept for itself become a setting of the desktop app, once. */
export function migrateStoredTheme(): void {
  if (isThemeMigrationPending(state.desktopPreferences)) {
    persistAppPreference('colorMode', state.colorMode);
  }
}

/** The appearance as it is, as a record that can be applied with one value changed. */
function currentAppearance(): Omit<UserPreferences, 'language' | 'gitRemoteCheckIntervalMinutes'> {
  const { colorMode, documentFont, documentFontSize, fileTreeMode, showDocumentTitles } = state;
  return { colorMode, documentFont, documentFontSize, fileTreeMode, showDocumentTitles };
}

function updateThemeToggle(): void {
  const { themeToggle } = elements;
  // The desktop app has a setting for it.
  themeToggle.hidden = state.desktopPreferencesAvailable;
  const isDark = state.theme === 'dark';
  const label = t(isDark ? 'action.switchLight' : 'action.switchDark');
  themeToggle.textContent = isDark ? '☀' : '☾';
  setUiTooltip(themeToggle, label);
  themeToggle.setAttribute('aria-label', label);
  themeToggle.setAttribute('aria-pressed', String(isDark));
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

/** The user saved the settings of the desktop app. Another language needs another page. */
export function handleDesktopPreferencesEvent(event: Event): void {
  const preferences: unknown = event instanceof CustomEvent ? event.detail : null;
  if (!isRecord(preferences)) return;
  event.preventDefault();
  const { resolvedLanguage, language, documentOutlineCollapsed, documentOutlineWidth } =
    preferences;
  if (localeFromChoices(resolvedLanguage, language) !== state.locale) {
    flushWorkbenchSessionPreference();
    window.location.reload();
    return;
  }
  const rebuildsTree = shouldRebuildFileTreeForPreferences(state.desktopPreferences, preferences);
  state.desktopPreferences = { ...preferences };
  applyAppearancePreferences(preferences);
  state.gitRemoteCheckIntervalMinutes =
    normalizeUserPreferences(preferences).gitRemoteCheckIntervalMinutes;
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
