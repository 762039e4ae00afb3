import type { Locale } from '../../i18n.js';
import { startValues } from './start-values.js';
import { documentState, type DocumentState } from './state/document.js';
import { editingState, type EditingState } from './state/editing.js';
import { frameState, type FrameState } from './state/frame.js';
import { gitState, type GitState } from './state/git.js';
import { repositoryState, type RepositoryState } from './state/repository.js';
import { sidebarState, type SidebarState } from './state/sidebar.js';
import { tabsState, type TabsState } from './state/tabs.js';

interface CoreState {
  readonly locale: Locale;
  copyToastTimer: number | null;
  /** Milliseconds since the epoch. */
  lastToolStatusCheckAt: number;
  toolRestartInFlight: boolean;
}

/** What the page remembers for several modules. Any of them reads it; a pane writes only its own part. */
type State = CoreState &
  RepositoryState &
  GitState &
  DocumentState &
  EditingState &
  TabsState &
  SidebarState &
  FrameState;

export const state: State = {
  locale: startValues.locale,
  copyToastTimer: null,
  lastToolStatusCheckAt: 0,
  toolRestartInFlight: false,
  ...repositoryState(startValues),
  ...gitState(),
  ...documentState(startValues),
  ...editingState(),
  ...tabsState(startValues),
  ...sidebarState(startValues),
  ...frameState(startValues),
};
