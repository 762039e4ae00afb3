import { createElement } from '../../../../public/create-element.js';
import type { ComponentBlock } from '../previews/live-blocks.js';
import type { AttributeUpdates } from './component-attributes.js';
import {
  type LiveMdxToolbarControl,
  liveMdxToolbarControlDefinitions,
  type LiveMdxToolbarSelect,
  type LiveMdxToolbarToggle,
} from './component-controls.js';
import type { ComponentTranslator } from './live-component-messages.js';

/** What the controls of a toolbar do. */
interface ToolbarActions {
  readonly apply: (updates: AttributeUpdates) => void;
  readonly editSource: () => void;
  readonly close: () => void;
}

function createLiveMdxToolbarButton(
  text: string,
  label: string,
  attributes: Readonly<Record<string, string>>,
  onClick: () => void,
): HTMLButtonElement {
  const button = createElement(
    'button',
    'live-edit-toolbar-button cm-live-component-toolbar-button',
    { type: 'button', 'aria-label': label, 'data-ui-tooltip': label, ...attributes },
    [text],
  );
  button.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    onClick();
  });
  return button;
}

function createToggle(
  control: LiveMdxToolbarToggle,
  translate: ComponentTranslator,
  apply: ToolbarActions['apply'],
): HTMLElement {
  const { id, attribute, pressed, enabledValue, disabledValue } = control;
  const label = translate(control.labelKey);
  return createLiveMdxToolbarButton(
    label,
    label,
    { 'data-live-component-control': id, 'aria-pressed': String(pressed) },
    () => apply({ [attribute]: pressed ? disabledValue : enabledValue }),
  );
}

function createSelect(
  control: LiveMdxToolbarSelect,
  translate: ComponentTranslator,
  apply: ToolbarActions['apply'],
): HTMLElement {
  const { id, attribute, options, aliases } = control;
  const label = translate(control.labelKey);
  const select = createElement(
    'select',
    'live-edit-toolbar-control cm-live-component-toolbar-select',
    { 'aria-label': label, 'data-ui-tooltip': label, 'data-live-component-control': id },
    options.map(({ value, labelKey }) =>
      createElement('option', '', { value }, [translate(labelKey)]),
    ),
  );
  select.value = control.value;
  select.addEventListener('change', (event) => {
    event.stopPropagation();
    const removedAliases = Object.fromEntries(aliases.map((alias) => [alias, null]));
    apply({ [attribute]: select.value || null, ...removedAliases });
  });
  return select;
}

function createControl(
  control: LiveMdxToolbarControl,
  translate: ComponentTranslator,
  apply: ToolbarActions['apply'],
): HTMLElement {
  return control.kind === 'toggle'
    ? createToggle(control, translate, apply)
    : createSelect(control, translate, apply);
}

function createSeparator(): HTMLElement {
  return createElement('span', 'live-edit-toolbar-separator cm-live-component-toolbar-separator', {
    'aria-hidden': 'true',
  });
}

/** The tools that float above a selected component. They show its tag as it was when it was drawn. */
export function createLiveMdxToolbar(
  { component, attributes }: ComponentBlock,
  translate: ComponentTranslator,
  { apply, editSource, close }: ToolbarActions,
): HTMLElement {
  const source = createLiveMdxToolbarButton(
    '</>',
    translate('toolbar.source'),
    { 'data-live-component-action': 'edit-source' },
    editSource,
  );
  source.classList.add('is-source');
  const closing = createLiveMdxToolbarButton(
    '×',
    translate('toolbar.close'),
    { 'data-live-component-action': 'close' },
    close,
  );
  closing.classList.add('live-edit-toolbar-close', 'is-close');

  const toolbar = createElement(
    'div',
    'live-edit-toolbar cm-live-component-toolbar',
    { role: 'toolbar', 'aria-label': translate('toolbar.label'), hidden: true },
    [
      createElement('span', 'live-edit-toolbar-label cm-live-component-toolbar-label', {}, [
        component || 'MDX',
      ]),
      createSeparator(),
      ...liveMdxToolbarControlDefinitions(component, attributes).map((control) =>
        createControl(control, translate, apply),
      ),
      createSeparator(),
      source,
      closing,
    ],
  );
  toolbar.addEventListener('pointerdown', (event) => event.stopPropagation());
  return toolbar;
}
