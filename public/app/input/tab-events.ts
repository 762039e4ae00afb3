import { closeTab } from '../actions/close-tabs.js';
import { activateDocumentTabAndLoad } from '../actions/switch-tabs.js';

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
