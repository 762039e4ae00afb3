import type { ImageLineAction } from '../../../src/types/source-editor.js';
import {
  addFrontmatterField,
  deleteActiveFrontmatterField,
  editActiveFrontmatterField,
  updateActiveFrontmatterFieldValue,
} from '../actions/writing/edit-field.js';
import { editActiveImage } from '../actions/writing/edit-image.js';
import { editActiveLiveLink, openActiveLiveLink } from '../actions/writing/edit-link.js';
import { elements } from '../core/elements.js';
import { todayIsoDate } from '../editing/frontmatter-toolbar.js';
import { closeLiveToolbar } from '../editing/live-toolbar.js';

type ToolbarActions = Readonly<Record<string, () => unknown>>;

const imageAction = (action: ImageLineAction) => () => editActiveImage(action);

const IMAGE_ACTIONS: ToolbarActions = {
  'align-left': imageAction('align-left'),
  'align-center': imageAction('align-center'),
  shrink: imageAction('shrink'),
  grow: imageAction('grow'),
  caption: imageAction('caption'),
  close: closeLiveToolbar,
};

const LINK_ACTIONS: ToolbarActions = {
  edit: editActiveLiveLink,
  open: () => openActiveLiveLink({ newTab: false }),
  'open-tab': () => openActiveLiveLink({ newTab: true }),
  close: closeLiveToolbar,
};

const FIELD_ACTIONS: ToolbarActions = {
  edit: editActiveFrontmatterField,
  today: () => updateActiveFrontmatterFieldValue(todayIsoDate()),
  add: addFrontmatterField,
  delete: deleteActiveFrontmatterField,
  close: closeLiveToolbar,
};

/** Runs what the buttons of a toolbar stand for, by the name in their attribute. */
function wireActions(toolbar: HTMLElement, attribute: string, actions: ToolbarActions): void {
  toolbar.addEventListener('click', (event) => {
    // A click beside the toolbar would close it.
    event.stopPropagation();
    const button = event.target instanceof Element ? event.target.closest(`[${attribute}]`) : null;
    const run = async () => actions[button?.getAttribute(attribute) ?? '']?.();
    run().catch(() => undefined);
  });
}

export function wireLiveToolbars(): void {
  const { imagePopover, linkPopover, frontmatterFieldPopover } = elements;
  wireActions(imagePopover, 'data-image-action', IMAGE_ACTIONS);
  wireActions(linkPopover, 'data-link-action', LINK_ACTIONS);
  wireActions(frontmatterFieldPopover, 'data-frontmatter-field-action', FIELD_ACTIONS);
  // A date that is half typed has no value yet. Cleared part by part, it says so at its first one only.
  let halfTyped: EventTarget | null = null;
  const takeValue = ({ target }: Event): void => {
    const isControl = target instanceof HTMLInputElement || target instanceof HTMLSelectElement;
    if (!isControl) return;
    halfTyped = target.validity.badInput ? target : null;
    if (!halfTyped) updateActiveFrontmatterFieldValue(target.value);
  };
  frontmatterFieldPopover.addEventListener('change', takeValue);
  frontmatterFieldPopover.addEventListener('focusout', (event) => {
    if (event.target === halfTyped) takeValue(event);
  });
}
