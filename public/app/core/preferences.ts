import { isRecord } from '../../json-value.js';
import { normalizeTreeDirectoryStates } from '../../tree-state.js';
import { normalizeWorkbenchSessions } from '../../workbench-session.js';
import { apiUrl, postJson } from './requests.js';
import { state } from './state.js';

/** Storage that is full or closed to the page costs a memory, not the page. */
export function storeLocally(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {
    // The value holds until the page closes.
  }
}

/** A stored layout value: from the desktop preferences where they have it, else what the page kept. */
export function preferenceValue(preferenceKey: string, storageKey: string): unknown {
  if (state.desktopPreferencesAvailable && Object.hasOwn(state.desktopPreferences, preferenceKey)) {
    return state.desktopPreferences[preferenceKey];
  }
  try {
    return localStorage.getItem(storageKey);
  } catch {
    return null;
  }
}

interface PreferencesPayload {
  readonly preferences?: unknown;
}

async function sendPreference(key: string, value: unknown, keepalive: boolean): Promise<void> {
  const answer = await postJson<PreferencesPayload>(
    apiUrl('/api/preferences'),
    { [key]: value },
    { keepalive },
  );
  const preferences = answer.ok ? answer.data.preferences : null;
  if (!isRecord(preferences)) return;
  state.desktopPreferences = preferences;
  if (Object.hasOwn(preferences, 'treeDirectories')) {
    state.treeDirectoryStates = normalizeTreeDirectoryStates(preferences['treeDirectories']);
  }
  if (Object.hasOwn(preferences, 'workbenchSessions')) {
    state.workbenchSessions = normalizeWorkbenchSessions(preferences['workbenchSessions']);
  }
}

let lastAnswers: Promise<unknown> = Promise.resolve();

/** When the desktop app has all that was sent to it. */
export function preferencesKept(): Promise<unknown> {
  return lastAnswers;
}

/** Keeps a preference, also in the desktop app where there is one; nobody waits for it. */
export function persistAppPreference(
  key: string,
  value: unknown,
  { keepalive = false }: { readonly keepalive?: boolean } = {},
): void {
  state.desktopPreferences = { ...state.desktopPreferences, [key]: value };
  if (!state.desktopPreferencesAvailable) return;
  const answer = sendPreference(key, value, keepalive).catch(() => undefined);
  lastAnswers = lastAnswers.then(() => answer);
}
