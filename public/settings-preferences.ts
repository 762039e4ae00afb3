import type {
  ColorMode,
  ColorScheme,
  DocumentFont,
  FileTreeMode,
  LanguagePreference,
  UserPreferences,
} from '../src/types/preferences.js';
import { type LanguageTag, type Locale, resolveLocalePreference } from './i18n.js';
import { isRecord, trimmedText } from './json-value.js';

export const DEFAULT_USER_PREFERENCES: UserPreferences = Object.freeze({
  language: 'system',
  colorMode: 'system',
  documentFont: 'system-sans',
  documentFontSize: 16,
  fileTreeMode: 'content',
  showDocumentTitles: true,
  gitRemoteCheckIntervalMinutes: 10,
});

/** Keeps the look of installations that are older than these preferences. */
export const LEGACY_USER_PREFERENCES: UserPreferences = Object.freeze({
  ...DEFAULT_USER_PREFERENCES,
  colorMode: 'light',
  fileTreeMode: 'all',
});

export const GIT_REMOTE_CHECK_INTERVAL_MINUTES: readonly number[] = Object.freeze([
  1, 2, 5, 10, 30, 60, 120,
]);

/** Reads a stored or requested value; undefined when it is none of the allowed ones. */
type Reader<T> = (value: unknown) => T | undefined;

type Normalizer<T> = (value: unknown, fallback?: unknown) => T;

function choice<T extends string>(choices: readonly T[]): Reader<T> {
  return (value) => {
    const text = trimmedText(value).toLowerCase();
    return choices.find((candidate) => candidate.toLowerCase() === text);
  };
}

function numberWhere(isAllowed: (value: number) => boolean): Reader<number> {
  return (value) => {
    const isNumericText = typeof value === 'string' && value.trim() !== '';
    const read = isNumericText ? Number(value) : value;
    return typeof read === 'number' && isAllowed(read) ? read : undefined;
  };
}

/** The fallback counts only as it stands: "Light" is no colour mode there. */
function normalizer<T>(read: Reader<T>, initial: T): Normalizer<T> {
  return (value, fallback = initial) => {
    const alternative = read(fallback);
    return read(value) ?? (alternative === fallback ? alternative : undefined) ?? initial;
  };
}

const readLanguage = choice<LanguagePreference>(['system', 'en', 'zh-CN']);

export const normalizeLanguagePreference: Normalizer<LanguagePreference> = (value, fallback) =>
  readLanguage(value) ?? readLanguage(fallback) ?? DEFAULT_USER_PREFERENCES.language;

export const normalizeColorMode = normalizer(
  choice<ColorMode>(['system', 'light', 'dark']),
  DEFAULT_USER_PREFERENCES.colorMode,
);

export const normalizeDocumentFont = normalizer(
  choice<DocumentFont>(['system-sans', 'reading-serif']),
  DEFAULT_USER_PREFERENCES.documentFont,
);

export const normalizeDocumentFontSize = normalizer(
  numberWhere((size) => Number.isInteger(size) && size >= 14 && size <= 22),
  DEFAULT_USER_PREFERENCES.documentFontSize,
);

export const normalizeFileTreeMode = normalizer(
  choice<FileTreeMode>(['content', 'all']),
  DEFAULT_USER_PREFERENCES.fileTreeMode,
);

const readBooleanText = choice(['true', 'false']);

function readBoolean(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value;
  const text = readBooleanText(value);
  return text === undefined ? undefined : text === 'true';
}

export const normalizeShowDocumentTitles = normalizer(
  readBoolean,
  DEFAULT_USER_PREFERENCES.showDocumentTitles,
);

export const normalizeGitRemoteCheckIntervalMinutes = normalizer(
  numberWhere((minutes) => GIT_REMOTE_CHECK_INTERVAL_MINUTES.includes(minutes)),
  DEFAULT_USER_PREFERENCES.gitRemoteCheckIntervalMinutes,
);

type StoredPreferences = Readonly<Record<string, unknown>>;

interface PreferenceDefaults {
  readonly defaults?: UserPreferences;
}

/** Older installations stored only a `theme`. */
function storedColorMode({ colorMode, theme }: StoredPreferences): unknown {
  const isMissing = colorMode === undefined || colorMode === null || colorMode === '';
  return isMissing && (theme === 'light' || theme === 'dark') ? theme : colorMode;
}

export function normalizeUserPreferences(
  value: unknown,
  { defaults = DEFAULT_USER_PREFERENCES }: PreferenceDefaults = {},
): UserPreferences {
  const stored: StoredPreferences = isRecord(value) ? value : {};
  return {
    language: normalizeLanguagePreference(stored.language, defaults.language),
    colorMode: normalizeColorMode(storedColorMode(stored), defaults.colorMode),
    documentFont: normalizeDocumentFont(stored.documentFont, defaults.documentFont),
    documentFontSize: normalizeDocumentFontSize(stored.documentFontSize, defaults.documentFontSize),
    fileTreeMode: normalizeFileTreeMode(stored.fileTreeMode, defaults.fileTreeMode),
    showDocumentTitles: normalizeShowDocumentTitles(
      stored.showDocumentTitles,
      defaults.showDocumentTitles,
    ),
    gitRemoteCheckIntervalMinutes: normalizeGitRemoteCheckIntervalMinutes(
      stored.gitRemoteCheckIntervalMinutes,
      defaults.gitRemoteCheckIntervalMinutes,
    ),
  };
}

/** The change of one preference; null for a key that is none. */
export function preferencePatch(key: string, value: unknown): Partial<UserPreferences> | null {
  switch (key) {
    case 'language':
      return { language: normalizeLanguagePreference(value) };
    case 'colorMode':
      return { colorMode: normalizeColorMode(value) };
    case 'documentFont':
      return { documentFont: normalizeDocumentFont(value) };
    case 'documentFontSize':
      return { documentFontSize: normalizeDocumentFontSize(value) };
    case 'fileTreeMode':
      return { fileTreeMode: normalizeFileTreeMode(value) };
    case 'showDocumentTitles':
      return { showDocumentTitles: normalizeShowDocumentTitles(value) };
    case 'gitRemoteCheckIntervalMinutes':
      return { gitRemoteCheckIntervalMinutes: normalizeGitRemoteCheckIntervalMinutes(value) };
    default:
      return null;
  }
}

export function shouldRebuildFileTreeForPreferences(
  previous: unknown,
  next: unknown,
  options?: PreferenceDefaults,
): boolean {
  const before = normalizeUserPreferences(previous, options);
  const after = normalizeUserPreferences(next, options);
  return (
    before.fileTreeMode !== after.fileTreeMode ||
    before.showDocumentTitles !== after.showDocumentTitles
  );
}

export function resolveLanguagePreference(
  language: unknown,
  { systemLanguages = [] }: { readonly systemLanguages?: readonly LanguageTag[] } = {},
): Locale {
  return resolveLocalePreference(normalizeLanguagePreference(language), systemLanguages);
}

export function effectiveColorScheme(
  colorMode: unknown,
  { systemDark = false }: { readonly systemDark?: boolean } = {},
): ColorScheme {
  const mode = normalizeColorMode(colorMode);
  if (mode !== 'system') return mode;
  return systemDark ? 'dark' : 'light';
}
