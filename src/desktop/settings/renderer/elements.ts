type ElementType<T extends HTMLElement> = abstract new () => T;

/** An element that the page's markup has to hold. */
function find(selector: string): HTMLElement;
function find<T extends HTMLElement>(selector: string, type: ElementType<T>): T;
function find(selector: string, type: ElementType<HTMLElement> = HTMLElement): HTMLElement {
  const element = document.querySelector(selector);
  if (!(element instanceof type)) throw new Error(`The page has no "${selector}".`);
  return element;
}

/** The fixed elements of the page, looked up once. */
export const elements = {
  back: find('#back', HTMLButtonElement),
  sectionNav: find('.settings-nav'),
  helpNav: find('.settings-help-nav'),
  content: find('.settings-content'),
  helpArticles: find('#help-articles'),
  shortcutGroups: find('#shortcut-groups'),
  statusPanel: find('[data-panel="status"]'),
  appStatus: find('#app-status'),
  environmentStatus: find('#environment-status'),
  repositoryStatus: find('#repository-status'),
  updateActions: find('.update-actions'),
  checkForUpdates: find('#check-for-updates', HTMLButtonElement),
  updateResult: find('#update-result'),
  remoteCheckInterval: find('[name="gitRemoteCheckIntervalMinutes"]', HTMLSelectElement),
  fontSize: find('[name="documentFontSize"]', HTMLInputElement),
  fontSizeValue: find('.text-size output'),
  error: find('.settings-error'),
  saveStatus: find('.save-status'),
};
