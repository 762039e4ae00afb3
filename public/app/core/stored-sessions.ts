import type { WorkbenchSessions } from '../../../src/types/workbench-session.js';
import { normalizeWorkbenchSessions } from '../../workbench-session.js';

export const WORKBENCH_SESSION_STORAGE_KEY = 'tessen-workbench-sessions';

/** A stored JSON value; what cannot be read counts as nothing stored. */
export function readStoredJson(key: string, storage?: Pick<Storage, 'getItem'>): unknown {
  try {
    return JSON.parse((storage ?? localStorage).getItem(key) ?? 'null');
  } catch {
    return null;
  }
}

interface SessionSources {
  /** Where a desktop shell stores preferences, it alone holds the sessions. */
  readonly preferences?: Readonly<Record<string, unknown>> | null;
  readonly storage?: Pick<Storage, 'getItem'>;
}

export function readWorkbenchSessions({
  preferences = null,
  storage,
}: SessionSources = {}): WorkbenchSessions {
  return normalizeWorkbenchSessions(
    preferences
      ? preferences['workbenchSessions']
      : readStoredJson(WORKBENCH_SESSION_STORAGE_KEY, storage),
  );
}
