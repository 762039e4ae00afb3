import { createElement } from '../../../../public/create-element.js';
import {
  MARKDOWN_TABLE_HIGHLIGHT_COLORS,
  MARKDOWN_TABLE_TEXT_COLORS,
  type MarkdownTableColor,
} from '../../../content/tables/style-span.js';
import { FLOATING_MARGIN, visibleFrame } from '../floating-control.js';
import type { TableTranslator } from './messages.js';

const PALETTES = {
  'text-color': {
    label: 'palette.textColor',
    messages: 'color',
    action: 'data-live-table-color-action',
    colors: MARKDOWN_TABLE_TEXT_COLORS,
  },
  highlight: {
    label: 'palette.highlight',
    messages: 'highlight',
    action: 'data-live-table-highlight-action',
    colors: MARKDOWN_TABLE_HIGHLIGHT_COLORS,
  },
} as const;

type PaletteKind = keyof typeof PALETTES;

const triggerSelector = (kind: string) => `[data-live-table-menu-toggle="${kind}"]`;
const paletteSelector = (kind: string) => `[data-live-table-palette="${kind}"]`;

function paletteTrigger(kind: PaletteKind, label: string): HTMLButtonElement {
  const hidden = { 'aria-hidden': 'true' };
  return createElement(
    'button',
    `live-edit-toolbar-button cm-live-table-format-button cm-live-table-palette-trigger is-${kind}`,
    {
      type: 'button',
      'aria-label': label,
      'data-ui-tooltip': label,
      'data-live-table-menu-toggle': kind,
      'aria-haspopup': 'menu',
      'aria-expanded': 'false',
    },
    [
      createElement('span', 'cm-live-table-palette-symbol', hidden, ['A']),
      createElement('span', 'cm-live-table-palette-chevron', hidden, ['▾']),
    ],
  );
}

/** A button with the colours that it opens. */
export function createLiveTablePaletteControl(
  kind: PaletteKind,
  translate: TableTranslator,
): HTMLElement {
  const { label, messages, action, colors } = PALETTES[kind];
  const swatch = (name: MarkdownTableColor['name'] | 'clear', value: string): HTMLButtonElement =>
    createElement('button', 'cm-live-table-swatch-button', {
      type: 'button',
      role: 'menuitemradio',
      'aria-checked': 'false',
      'aria-label': translate(`${messages}.${name}`),
      'data-ui-tooltip': translate(`${messages}.${name}`),
      [action]: value,
    });
  const swatches = colors.map(({ name, value }) => {
    const button = swatch(name, value);
    button.style.setProperty('--live-table-swatch', value);
    return button;
  });
  const clear = swatch('clear', 'clear');
  clear.classList.add('cm-live-table-swatch-clear');
  clear.setAttribute('aria-checked', 'true');
  clear.append('×');

  const menu = { role: 'menu', 'aria-label': translate(label), hidden: true };
  return createElement('span', 'cm-live-table-palette-control', {}, [
    paletteTrigger(kind, translate(label)),
    createElement(
      'span',
      `cm-live-table-palette is-${kind}`,
      { ...menu, 'data-live-table-palette': kind },
      [...swatches, clear],
    ),
  ]);
}

/** Shows the colour that the selected cells have in common: none, or "mixed" where they differ. */
export function updateLiveTablePaletteState(
  toolbar: HTMLElement,
  kind: PaletteKind,
  value: string | null,
): void {
  const trigger = toolbar.querySelector<HTMLElement>(triggerSelector(kind));
  const isMixed = value === 'mixed';
  const color = isMixed ? null : value;
  trigger?.classList.toggle('has-value', color !== null);
  trigger?.classList.toggle('is-mixed', isMixed);
  trigger?.style.setProperty('--live-table-active-swatch', color);

  const checked = value ?? 'clear';
  const { action } = PALETTES[kind];
  for (const swatch of toolbar.querySelectorAll(`[${action}]`)) {
    swatch.setAttribute('aria-checked', String(swatch.getAttribute(action) === checked));
  }
}

/** Within an editor or one toolbar. */
export function closeLiveTableToolbarMenus(root: ParentNode): void {
  for (const palette of root.querySelectorAll<HTMLElement>('[data-live-table-palette]')) {
    palette.hidden = true;
  }
  for (const trigger of root.querySelectorAll('[data-live-table-menu-toggle]')) {
    trigger.setAttribute('aria-expanded', 'false');
  }
}

/** A palette opens above its trigger, or below where there is no room. */
export function positionLiveTablePalette(palette: HTMLElement): void {
  palette.classList.remove('opens-below');
  const { top } = palette.getBoundingClientRect();
  palette.classList.toggle('opens-below', top < visibleFrame(palette).top + FLOATING_MARGIN);
}

/** Opens the palette of a trigger, or closes it. Only one is open at a time. */
export function toggleLiveTablePalette(toolbar: HTMLElement, trigger: HTMLElement): void {
  const kind = trigger.dataset['liveTableMenuToggle'] ?? '';
  const palette = toolbar.querySelector<HTMLElement>(paletteSelector(kind));
  if (!palette) return;
  const opens = palette.hidden;
  closeLiveTableToolbarMenus(toolbar);
  if (!opens) return;
  palette.hidden = false;
  trigger.setAttribute('aria-expanded', 'true');
  positionLiveTablePalette(palette);
}
