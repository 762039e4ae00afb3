import { WidgetType } from '@codemirror/view';
import { LIST_MARKER_CLASS } from './live-lines.js';

/** Stands for hidden text. */
export class HiddenTextWidget extends WidgetType {
  override eq(): boolean {
    return true;
  }

  override toDOM(): HTMLElement {
    return document.createElement('span');
  }

  override ignoreEvent(): boolean {
    return false;
  }
}

/** The number of a list item, or a bullet that the theme draws. */
export class LiveListMarkerWidget extends WidgetType {
  constructor(readonly marker: string) {
    super();
  }

  override eq({ marker }: LiveListMarkerWidget): boolean {
    return marker === this.marker;
  }

  override toDOM(): HTMLElement {
    const element = document.createElement('span');
    element.className = LIST_MARKER_CLASS;
    if (this.marker === '•') element.classList.add('is-unordered');
    else element.textContent = this.marker;
    return element;
  }

  override ignoreEvent(): boolean {
    return false;
  }
}
