import type { UserPreferences } from '../../../src/types/preferences.js';
import { effectiveColorScheme, normalizeUserPreferences } from '../../settings-preferences.js';
import { elements } from '../core/elements.js';
import { persistAppPreference } from '../core/preferences.js';
import { isThemeMigrationPending, systemColorSchemeQuery, t } from '../core/start-values.js';
import { state } from '../core/state.js';
import { setUiTooltip } from '../core/tooltips.js';

/** Takes the appearance into the state and onto the page's root and theme button. */
export function drawAppearance(preferences: unknown): void {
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
}

/** The colours that the page once kept for itself become a setting of the desktop app, once. */
export function migrateStoredTheme(): void {
  if (isThemeMigrationPending(state.desktopPreferences)) {
    persistAppPreference('colorMode', state.colorMode);
  }
}

/** The appearance as it is, as a record that can be applied with one value changed. */
export function currentAppearance(): Omit<
  UserPreferences,
  'language' | 'gitRemoteCheckIntervalMinutes'
> {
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
