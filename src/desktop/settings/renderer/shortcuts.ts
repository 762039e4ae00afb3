import { createElement } from '../../../../public/create-element.js';
import { trimmedText } from '../../../../public/json-value.js';
import { elements } from './elements.js';
import { recordsOf } from './records.js';
import { text } from './text.js';

export function showShortcuts(shortcutGroups: unknown): void {
  const groups = recordsOf(shortcutGroups).map(({ title, shortcuts }) =>
    createElement('section', 'settings-group', {}, [
      createElement('h2', '', {}, [trimmedText(title) || text('shortcutsFallback')]),
      createElement(
        'div',
        'rows',
        {},
        recordsOf(shortcuts).map(({ keys, action }) =>
          createElement('div', 'shortcut', {}, [
            createElement('span', '', {}, [trimmedText(action)]),
            createElement('kbd', '', {}, [trimmedText(keys)]),
          ]),
        ),
      ),
    ]),
  );
  elements.shortcutGroups.replaceChildren(
    ...(groups.length > 0
      ? groups
      : [createElement('p', 'settings-group settings-empty', {}, [text('noShortcuts')])]),
  );
}
