import type { WorkbenchSessions } from '../../../../src/types/workbench-session.js';
import type { DocumentTab } from '../../../document-tabs.js';
import type { StartValues } from '../start-values.js';

export interface TabsState {
  documentTabs: readonly DocumentTab[];
  /** Empty without tabs, like the path. */
  activeTabId: string;
  activeTabPath: string;
  /** By worktree id. */
  workbenchSessions: WorkbenchSessions;
  workbenchSessionTimer: number | null;
}

export function tabsState({ tabs, activeTabId, file, sessions }: StartValues): TabsState {
  return {
    documentTabs: tabs,
    activeTabId,
    activeTabPath: file,
    workbenchSessions: sessions,
    workbenchSessionTimer: null,
  };
}
