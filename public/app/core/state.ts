import type { Locale } from '../../i18n.js';
import { documentState, type DocumentState } from '../document/state.js';
import { frameState, type FrameState } from '../frame/state.js';
import { repositoryState, type RepositoryState } from '../repository/state.js';
import { sidebarState, type SidebarState } from '../sidebar/state.js';
import { tabsState, type TabsState } from '../tabs/state.js';
import { startValues } from './start-values.js';

interface CoreState {
  readonly locale: Locale;
  copyToastTimer: number | null;
}

/** Everything the page remembers. Any module reads it; a field is written only by its own folder. */
type State = CoreState & RepositoryState & DocumentState & TabsState & SidebarState & FrameState;

export const state: State = {
  locale: startValues.locale,
  copyToastTimer: null,
  ...repositoryState(startValues),
  ...documentState(startValues),
  ...tabsState(startValues),
  ...sidebarState(startValues),
  ...frameState(startValues),
};
