import type { WorkbenchSessions } from '../../../../src/types/workbench-session.js';
import type { DocumentTab } from '../../../document-tabs.js';
import type { StartValues } from '../start-values.js';

export interface TabsState {
  documentTabs: readonly DocumentTab[];
  /** Empty without tabs, like the file. */
  activeTabId: string;
  /** The document that was asked for last, which may still be on its way: commands mean it. */
  currentFile: string;
  /** By worktree id. */
  workbenchSessions: WorkbenchSessions;
  workbenchSessionTimer: number | null;
}

export function tabsState({ tabs, activeTabId, file, sessions }: StartValues): TabsState {
  return {
    documentTabs: tabs,
    activeTabId,
    currentFile: file,
    workbenchSessions: sessions,
    workbenchSessionTimer: null,
  };
}
