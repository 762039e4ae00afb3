import { closeTab } from '../actions/close-tabs.js';
import {
  activateDocumentTabAndLoad,
  moveActiveDocumentTabHistory,
} from '../actions/switch-tabs.js';
import { focusActiveDocumentSurface } from '../document/focus.js';

/** A server that cannot be reached leaves the shown document as it is. */
const ignoreFailure = () => undefined;

export function handleDocumentTabsClick(event: MouseEvent): void {
  const button = event.target instanceof Element ? event.target.closest('button') : null;
  const tabId = button?.closest<HTMLElement>('.document-tab')?.dataset['documentTabId'];
  if (!button || !tabId) return;
  if (button.matches('.document-tab-close')) {
    event.stopPropagation();
    closeTab(tabId).catch(ignoreFailure);
  } else {
    activateDocumentTabAndLoad(tabId).catch(ignoreFailure);
  }
}

export function handleHistoryClick({ detail }: MouseEvent, direction: -1 | 1): void {
  moveActiveDocumentTabHistory(direction).catch(ignoreFailure);
  // Who came from the tree goes on in the document. The Enter key would write there when pressed again.
  if (detail > 0) focusActiveDocumentSurface();
}
