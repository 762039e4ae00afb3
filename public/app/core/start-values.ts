// Computed once, before anything else of the page: another language or repository is another page.
import type { UserPreferences } from '../../../src/types/preferences.js';
import type { WorkbenchSession, WorkbenchSessions } from '../../../src/types/workbench-session.js';
import {
  activeDocumentPath,
  type DocumentTab,
  normalizeDocumentTabs,
  resolveActiveDocumentTabId,
} from '../../document-tabs.js';
import { readFileAddress } from '../../file-address.js';
import { createTranslator, type Locale, resolveLocalePreference } from '../../i18n.js';
import { isRecord } from '../../json-value.js';
import { LEGACY_USER_PREFERENCES, normalizeUserPreferences } from '../../settings-preferences.js';
import { readThemePreference } from '../../theme-preference.js';
import { WORKBENCH_MESSAGES } from '../../workbench-locales.js';
import { workbenchSessionForLaunch } from '../../workbench-session.js';
import { readWorkbenchSessions } from './stored-sessions.js';

// What the server writes into the page, see the page's first inline script.
declare global {
  interface Window {
    readonly CORVANE_INITIAL_FILE?: string;
    readonly CORVANE_INITIAL_REPO?: string;
    readonly CORVANE_WORKTREE_ID?: string;
    readonly CORVANE_CAN_EDIT?: boolean;
    readonly CORVANE_DESKTOP_PREFERENCES?: unknown;
    readonly CORVANE_INITIAL_LOCALE?: string;
  }
}

export type DesktopPreferences = Readonly<Record<string, unknown>>;

export interface StartValues {
  /** Null in a plain browser: no desktop shell stores preferences. */
  readonly desktopPreferences: DesktopPreferences | null;
  readonly userPreferences: UserPreferences;
  readonly locale: Locale;
  readonly canEdit: boolean;
  readonly repoId: string;
  readonly worktreeId: string;
  readonly requestedFile: string;
  readonly sessions: WorkbenchSessions;
  readonly session: WorkbenchSession | null;
  readonly tabs: readonly DocumentTab[];
  readonly activeTabId: string;
  /** The path of the active tab. */
  readonly file: string;
}

function readInitialDesktopPreferences(): DesktopPreferences | null {
  const preferences = window.CORVANE_DESKTOP_PREFERENCES;
  return isRecord(preferences) ? { ...preferences } : null;
}

/** Whether the colour mode is still the one that the page once kept for itself. */
export function isThemeMigrationPending(preferences: DesktopPreferences | null): boolean {
  return preferences?.['legacyThemeMigrationPending'] === true;
}

function initialUserPreferences(preferences: DesktopPreferences | null): UserPreferences {
  if (!preferences) {
    const theme = readThemePreference();
    return normalizeUserPreferences({ theme }, { defaults: LEGACY_USER_PREFERENCES });
  }
  return normalizeUserPreferences(
    isThemeMigrationPending(preferences)
      ? { ...preferences, colorMode: readThemePreference() }
      : preferences,
  );
}

/** The page's language by the first choice that somebody made, else the system's. */
export function localeFromChoices(...choices: readonly unknown[]): Locale {
  const language = choices.find((choice) => typeof choice === 'string') ?? 'system';
  return resolveLocalePreference(language, navigator.languages ?? navigator.language);
}

function readStartValues(): StartValues {
  const address = readFileAddress(window.location.href);
  const desktopPreferences = readInitialDesktopPreferences();
  const sessions = readWorkbenchSessions(desktopPreferences);
  const repoId = address?.repo || window.CORVANE_INITIAL_REPO || '';
  const worktreeId = window.CORVANE_WORKTREE_ID || repoId;
  const requestedFile = address?.file || window.CORVANE_INITIAL_FILE || '';
  const session = workbenchSessionForLaunch(sessions, worktreeId, requestedFile);
  const tabs = normalizeDocumentTabs(
    session?.tabs ?? (requestedFile ? [{ path: requestedFile }] : []),
  );
  const activeTabId = resolveActiveDocumentTabId({
    tabs,
    activeTabId: session?.activeTabId,
    activePath: session?.activeTabPath || requestedFile,
  });
  return {
    desktopPreferences,
    userPreferences: initialUserPreferences(desktopPreferences),
    locale: localeFromChoices(
      window.CORVANE_INITIAL_LOCALE,
      desktopPreferences?.['resolvedLanguage'],
      desktopPreferences?.['language'],
    ),
    canEdit: window.CORVANE_CAN_EDIT !== false,
    repoId,
    worktreeId,
    requestedFile,
    sessions,
    session,
    tabs,
    activeTabId,
    file: activeDocumentPath({ tabs, activeTabId }),
  };
}

export const startValues = readStartValues();

/** The page's texts, in the language it started with. */
export const t = createTranslator(WORKBENCH_MESSAGES, startValues.locale);

/** Null where the browser knows no media queries. */
export const systemColorSchemeQuery = window.matchMedia?.('(prefers-color-scheme: dark)') ?? null;
