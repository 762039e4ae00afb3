import type { WorkbenchSessions } from '../../../../src/types/workbench-session.js';
import type { DocumentTab } from '../../../document-tabs.js';
import type { StartValues } from '../start-values.js';

/** A press on a tab, which becomes a drag once the pointer has moved. */
export interface TabPointerDrag {
  readonly tabId: string;
  readonly pointerId: number;
  readonly startX: number;
  readonly active: boolean;
}

export interface TabsState {
  documentTabs: readonly DocumentTab[];
  /** Empty without tabs, like the path. */
  activeTabId: string;
  activeTabPath: string;
  /** By worktree id. */
  workbenchSessions: WorkbenchSessions;
  workbenchSessionTimer: number | null;
  documentTabPointerDrag: TabPointerDrag | null;
}

export function tabsState({ tabs, activeTabId, file, sessions }: StartValues): TabsState {
  return {
    documentTabs: tabs,
    activeTabId,
    activeTabPath: file,
    workbenchSessions: sessions,
    workbenchSessionTimer: null,
    documentTabPointerDrag: null,
  };
}
