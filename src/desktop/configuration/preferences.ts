import { isRecord } from '../../../public/json-value.js';
import {
  DEFAULT_USER_PREFERENCES,
  LEGACY_USER_PREFERENCES,
  normalizeUserPreferences,
} from '../../../public/settings-preferences.js';
import {
  normalizeTreeDirectoryStates,
  type TreeDirectoryStates,
} from '../../../public/tree-state.js';
import { normalizeWorkbenchSessions } from '../../../public/workbench-session.js';
import type { UserPreferences, ViewMode } from '../../types/preferences.js';
import type { WorkbenchSessions } from '../../types/workbench-session.js';

/** All that the app remembers of its user's workbench. Members that it does not know survive too. */
export interface DesktopPreferences extends UserPreferences {
  /** The page shall take the colour mode from its own older setting, once. */
  readonly legacyThemeMigrationPending?: true;
  readonly mode?: ViewMode;
  readonly treeDirectories?: TreeDirectoryStates;
  readonly workbenchSessions?: WorkbenchSessions;
  /** In pixels, like the other width. */
  readonly sidebarWidth?: number;
  readonly documentOutlineWidth?: number;
  readonly sidebarCollapsed?: boolean;
  readonly documentOutlineCollapsed?: boolean;
  /** In percent. */
  readonly sourcePreviewRatio?: number;
  /** The newer version that was found. */
  readonly updateAvailableVersion?: string;
  readonly updateRequestedVersion?: string;
  readonly skippedUpdateVersion?: string;
  readonly promptedUpdateVersion?: string;
}

/** Replaces whole members; one whose new value is not allowed goes. */
export type PreferencePatch = Readonly<Record<string, unknown>>;

type Check<T> = (value: unknown) => T | undefined;

function isFilled(record: object): boolean {
  return Object.keys(record).length > 0;
}

const filledRecord =
  <T extends object>(normalize: (value: unknown) => T): Check<T> =>
  (value) => {
    const record = normalize(value);
    return isFilled(record) ? record : undefined;
  };

const viewMode: Check<ViewMode> = (value) =>
  value === 'preview' || value === 'source' || value === 'live' ? value : undefined;

const boolean: Check<boolean> = (value) => (typeof value === 'boolean' ? value : undefined);

const text: Check<string> = (value) =>
  typeof value === 'string' && value.trim() !== '' ? value : undefined;

export const positiveInteger: Check<number> = (value) =>
  typeof value === 'number' && Number.isSafeInteger(value) && value > 0 ? value : undefined;

const previewRatio: Check<number> = (value) =>
  typeof value === 'number' && value >= 25 && value <= 75 ? value : undefined;

type OptionalPreferences = Omit<
  DesktopPreferences,
  keyof UserPreferences | 'legacyThemeMigrationPending'
>;

/** In the order in which they are written. */
const OPTIONAL_PREFERENCES: {
  readonly [Key in keyof OptionalPreferences]-?: Check<NonNullable<OptionalPreferences[Key]>>;
} = {
  mode: viewMode,
  treeDirectories: filledRecord(normalizeTreeDirectoryStates),
  workbenchSessions: filledRecord(normalizeWorkbenchSessions),
  sidebarWidth: positiveInteger,
  documentOutlineWidth: positiveInteger,
  sidebarCollapsed: boolean,
  documentOutlineCollapsed: boolean,
  sourcePreviewRatio: previewRatio,
  updateAvailableVersion: text,
  updateRequestedVersion: text,
  skippedUpdateVersion: text,
  promptedUpdateVersion: text,
};

const DEFINED_KEYS: ReadonlySet<string> = new Set([
  ...Object.keys(DEFAULT_USER_PREFERENCES),
  ...Object.keys(OPTIONAL_PREFERENCES),
  'legacyThemeMigrationPending',
  'theme',
]);

/** `newInstall` decides what an installation without stored preferences looks like. */
export function normalizeDesktopPreferences(
  value: unknown,
  { newInstall = false }: { readonly newInstall?: boolean } = {},
): DesktopPreferences {
  const stored = isRecord(value) ? value : {};
  const hasColor = Object.hasOwn(stored, 'colorMode') || Object.hasOwn(stored, 'theme');
  const isMigrating = stored['legacyThemeMigrationPending'] === true || (!newInstall && !hasColor);
  const others = Object.entries(stored).filter(([key]) => !DEFINED_KEYS.has(key));
  const optional = Object.entries(OPTIONAL_PREFERENCES)
    .map(([key, check]) => [key, check(stored[key])] as const)
    .filter(([, checked]) => checked !== undefined);
  return {
    ...Object.fromEntries(others),
    ...normalizeUserPreferences(stored, {
      defaults: newInstall ? DEFAULT_USER_PREFERENCES : LEGACY_USER_PREFERENCES,
    }),
    ...(isMigrating && { legacyThemeMigrationPending: true }),
    ...Object.fromEntries(optional),
  };
}

/** A new colour mode also ends the wait for the page's older one. */
export function patchDesktopPreferences(
  preferences: DesktopPreferences,
  patch: PreferencePatch,
): DesktopPreferences {
  const isSettled = Object.hasOwn(patch, 'colorMode');
  return normalizeDesktopPreferences({
    ...preferences,
    ...patch,
    ...(isSettled && { legacyThemeMigrationPending: false }),
  });
}
