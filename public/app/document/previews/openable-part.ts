import { createElement } from '../../../create-element.js';
import { state } from '../../core/state.js';
import { makeContent, makeLater } from './late-content.js';

interface OpenablePart {
  readonly className: string;
  /** The keys that lead to it in the file. */
  readonly place: string;
  readonly summary: HTMLElement;
  readonly content: HTMLElement;
  readonly isOpen: boolean;
  readonly make: () => void;
}

/**
 * A part that opens, and gets its content then. When the file is written it stands as the reader left
 * it: logs grow every few seconds.
 */
export function openablePart(part: OpenablePart): HTMLDetailsElement {
  const { className, place, summary, content, make } = part;
  const open = state.openedParts.get(place) ?? part.isOpen;
  const details = createElement('details', className, { open, 'data-part': place }, [
    summary,
    content,
  ]);
  makeLater(content, make);
  if (open) makeContent(content);
  else details.addEventListener('toggle', () => makeContent(content), { once: true });
  details.addEventListener('toggle', () => state.openedParts.set(place, details.open));
  return details;
}
