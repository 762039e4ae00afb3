import { createElement } from '../../create-element.js';
import { getCorvaneHelpSections, getFileTypeHelpRows } from '../../help-content.js';
import { getKeyboardShortcutGroups } from '../../keyboard-shortcuts.js';
import type { WorkbenchMessageKey } from '../../workbench-locales.js';
import { showAppDialog } from '../core/dialog.js';
import { t } from '../core/start-values.js';
import { state } from '../core/state.js';

/** A page of reference: nothing to confirm, only to close. */
function showReference(
  titleKey: WorkbenchMessageKey,
  variant: 'shortcuts' | 'help',
  content: HTMLElement,
): void {
  // The keys scroll it.
  content.tabIndex = 0;
  void showAppDialog({
    title: t(titleKey),
    content,
    variant,
    showConfirm: false,
    showCancel: false,
    initialFocus: 'close',
  });
}

function section(title: string, children: readonly HTMLElement[]): HTMLElement {
  return createElement('section', '', {}, [createElement('h3', '', {}, [title]), ...children]);
}

const paragraph = (text: string) => createElement('p', '', {}, [text]);

export function showKeyboardShortcutsDialog(): void {
  const groups = getKeyboardShortcutGroups(state.locale).map(({ title, shortcuts }) => {
    const rows = shortcuts.map(({ keys, action }) =>
      createElement('li', '', {}, [
        createElement('kbd', '', {}, [keys]),
        createElement('span', '', {}, [action]),
      ]),
    );
    return section(title, [createElement('ul', '', {}, rows)]);
  });
  const content = createElement('div', 'shortcuts-reference', {}, [
    paragraph(t('help.shortcutsNote')),
    ...groups,
  ]);
  showReference('shortcuts.title', 'shortcuts', content);
}

export function showCorvaneHelpDialog(): void {
  const sections = getCorvaneHelpSections(state.locale).map(({ title, body }) =>
    section(title, body.map(paragraph)),
  );
  const rows = getFileTypeHelpRows(state.locale).map(({ files, behavior }) =>
    createElement('tr', '', {}, [
      createElement('td', '', {}, [createElement('code', '', {}, [files])]),
      createElement('td', '', {}, [behavior]),
    ]),
  );
  const fileTypes = section(t('help.fileTypes'), [
    createElement('table', '', {}, [createElement('tbody', '', {}, rows)]),
  ]);
  showReference(
    'help.title',
    'help',
    createElement('div', 'help-reference', {}, [...sections, fileTypes]),
  );
}
