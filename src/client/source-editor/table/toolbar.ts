import { createElement } from '../../../../public/create-element.js';
import type { MarkdownTableFormatState } from '../../../content/tables/pipe-table-editing.js';
import type { MarkdownTableAlignment } from '../../../content/tables/pipe-table.js';
import type { TableTranslator } from './messages.js';
import { createLiveTablePaletteControl, updateLiveTablePaletteState } from './palette.js';

const STYLES = [
  ['bold', 'B'],
  ['italic', 'I'],
  ['strikethrough', 'S'],
] as const;

const ALIGNMENTS = ['left', 'center', 'right'] as const;

const hidden = { 'aria-hidden': 'true' };

function createLiveTableToolbarButton(
  label: string,
  modifier: string,
  attributes: Readonly<Record<string, string>>,
  children: readonly (Node | string)[],
): HTMLButtonElement {
  return createElement(
    'button',
    `live-edit-toolbar-button cm-live-table-format-button ${modifier}`,
    { type: 'button', 'aria-label': label, 'data-ui-tooltip': label, ...attributes },
    children,
  );
}

function symbol(text: string): HTMLElement {
  return createElement('span', 'cm-live-table-format-symbol', hidden, [text]);
}

function createLiveTableToolbarSeparator(): HTMLElement {
  return createElement(
    'span',
    'live-edit-toolbar-separator cm-live-table-format-separator',
    hidden,
  );
}

function createLiveTableAlignmentIcon(alignment: MarkdownTableAlignment): HTMLElement {
  const lines = Array.from({ length: 4 }, () => createElement('span'));
  return createElement('span', `cm-live-table-align-icon is-${alignment}`, hidden, lines);
}

/** The tools that float above a table with selected cells. Presses on them are handled elsewhere. */
export function createLiveTableToolbar(translate: TableTranslator): HTMLElement {
  const styles = STYLES.map(([style, sign]) =>
    createLiveTableToolbarButton(
      translate(`format.${style}`),
      `is-${style}`,
      { 'data-live-table-format-action': style, 'aria-pressed': 'false' },
      [symbol(sign)],
    ),
  );
  const alignments = ALIGNMENTS.map((alignment) =>
    createLiveTableToolbarButton(
      translate(`align.${alignment}`),
      'cm-live-table-align-button',
      { 'data-live-table-align-action': alignment, 'aria-pressed': 'false' },
      [createLiveTableAlignmentIcon(alignment)],
    ),
  );
  return createElement(
    'div',
    'live-edit-toolbar cm-live-table-format-toolbar cm-live-table-color-toolbar',
    { role: 'toolbar', 'aria-label': translate('toolbar.label'), hidden: true },
    [
      ...styles,
      createLiveTableToolbarSeparator(),
      createLiveTablePaletteControl('text-color', translate),
      createLiveTablePaletteControl('highlight', translate),
      createLiveTableToolbarSeparator(),
      ...alignments,
      createLiveTableToolbarSeparator(),
      createLiveTableToolbarButton(
        translate('format.clear'),
        'is-clear-format',
        { 'data-live-table-format-action': 'clear' },
        [symbol('Tx')],
      ),
      createLiveTableToolbarButton(
        translate('toolbar.close'),
        'cm-live-table-toolbar-close live-edit-toolbar-close',
        { 'data-live-table-toolbar-close': 'true' },
        [symbol('×')],
      ),
    ],
  );
}

export function createLiveTableColumnHandle(translate: TableTranslator): HTMLButtonElement {
  const label = translate('column.drag');
  return createElement(
    'button',
    'cm-live-table-column-handle',
    {
      type: 'button',
      'aria-label': label,
      'data-ui-tooltip': label,
      'data-live-table-column-handle': 'true',
      hidden: true,
    },
    ['⠿'],
  );
}

function updateLiveTablePressedState(
  toolbar: HTMLElement,
  action: string,
  pressed: boolean | 'mixed',
): void {
  const button = toolbar.querySelector(`[data-live-table-${action}]`);
  button?.setAttribute('aria-pressed', String(pressed));
  button?.classList.toggle('is-mixed', pressed === 'mixed');
}

/** Shows what the selected cells have in common. */
export function updateLiveTableToolbar(
  toolbar: HTMLElement,
  state: MarkdownTableFormatState,
): void {
  for (const [style] of STYLES)
    updateLiveTablePressedState(toolbar, `format-action="${style}"`, state[style]);
  for (const alignment of ALIGNMENTS) {
    const isAmongOthers = state.alignment === 'mixed' && state.alignments.includes(alignment);
    const pressed = isAmongOthers ? 'mixed' : state.alignment === alignment;
    updateLiveTablePressedState(toolbar, `align-action="${alignment}"`, pressed);
  }
  updateLiveTablePaletteState(toolbar, 'text-color', state.color);
  updateLiveTablePaletteState(toolbar, 'highlight', state.backgroundColor);
}
