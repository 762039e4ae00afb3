import type { Locale } from '../../public/i18n.js';

export type LanguagePreference = 'system' | Locale;
export type ColorScheme = 'light' | 'dark';
export type ColorMode = 'system' | ColorScheme;
export type DocumentFont = 'system-sans' | 'reading-serif';
export type FileTreeMode = 'content' | 'all';
export type ViewMode = 'preview' | 'source' | 'live';

/** What the user chooses in the settings; stored by the desktop shell. */
export interface UserPreferences {
  readonly language: LanguagePreference;
  readonly colorMode: ColorMode;
  readonly documentFont: DocumentFont;
  /** In pixels. */
  readonly documentFontSize: number;
  readonly fileTreeMode: FileTreeMode;
  readonly showDocumentTitles: boolean;
  readonly gitRemoteCheckIntervalMinutes: number;
}

export interface PreferencesPayload {
  /** Without the desktop app the page keeps its preferences itself. */
  readonly available: boolean;
  readonly preferences: object;
}
