import { createElement } from '../../core/create-element.js';

/** Told in place of a file that has nothing to show. */
export function readonlyMessage(title: string, detail: string): HTMLElement {
  return createElement('section', 'file-preview-message', {}, [
    createElement('h1', '', {}, [title]),
    createElement('p', '', {}, [detail]),
  ]);
}
