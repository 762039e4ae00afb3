/** What shortcut tests read of a key event, be it the page's or the desktop shell's. */
export interface KeyPress {
  readonly key?: string;
  /** The physical key. */
  readonly code?: string;
  readonly metaKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly shiftKey?: boolean;
  readonly altKey?: boolean;
  readonly isComposing?: boolean;
  readonly keyCode?: number;
}
