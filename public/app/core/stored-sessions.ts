import type { WorkbenchSessions } from '../../../src/types/workbench-session.js';
import { normalizeWorkbenchSessions } from '../../workbench-session.js';

export const WORKBENCH_SESSION_STORAGE_KEY = 'tessen-workbench-sessions';

/** A stored JSON value; what cannot be read counts as nothing stored. */
export function readStoredJson(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

/** Where a desktop shell stores preferences, it alone holds the sessions. */
export function readWorkbenchSessions(
  preferences: Readonly<Record<string, unknown>> | null,
): WorkbenchSessions {
  return normalizeWorkbenchSessions(
    preferences ? preferences['workbenchSessions'] : readStoredJson(WORKBENCH_SESSION_STORAGE_KEY),
  );
}
