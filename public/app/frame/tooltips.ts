export function hideUiTooltip(): void {}
export function setUiTooltip(_element: HTMLElement, _text: string): void {}
export function setShortcutTooltip(
  _element: HTMLElement,
  _label: string,
  _shortcut: string,
): void {}
export function applyShortcutTooltips(): void {}
