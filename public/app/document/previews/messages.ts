import { createElement } from '../../../create-element.js';
import { t } from '../../core/start-values.js';

/** Told in place of a file that has nothing to show. */
export function readonlyMessage(title: string, detail: string): HTMLElement {
  return createElement('section', 'file-preview-message', {}, [
    createElement('h1', '', {}, [title]),
    createElement('p', '', {}, [detail]),
  ]);
}

/** The same for a file that another program can show. */
export function externalFileMessage(title: string, detail: string): HTMLElement {
  const message = readonlyMessage(title, detail);
  const button = createElement(
    'button',
    'file-preview-message-action',
    { type: 'button', 'data-open-source': true },
    [t('action.openSystemSource')],
  );
  message.append(button);
  return message;
}
