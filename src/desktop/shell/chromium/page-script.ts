import type { Size } from '../types.js';

/** The script's own world in each page, which the page's scripts cannot see or change. */
export const SCRIPT_WORLD = 'corvane-shell';
export const SCRIPT_BINDING = 'tellCorvaneShell';

/** What the script tells. */
export type PageMessage =
  | { readonly kind: 'navigate'; readonly url: string }
  | {
      readonly kind: 'state';
      readonly focused: boolean;
      readonly visible: boolean;
      readonly dark: boolean;
      readonly content: Size;
    };

/**
 * Runs before the scripts of each page. Chromium asks nobody whether a page may go elsewhere, so the
 * script holds every such move back and tells of it.
 */
export const PAGE_SCRIPT = `if (window === window.top) {
  const tell = (message) => ${SCRIPT_BINDING}(JSON.stringify(message));

  navigation.addEventListener('navigate', (event) => {
    const staysHere = event.destination.sameDocument || event.downloadRequest !== null;
    const goesBack = event.navigationType === 'reload' || event.navigationType === 'traverse';
    if (staysHere || goesBack || !event.cancelable) return;
    event.preventDefault();
    tell({ kind: 'navigate', url: event.destination.url });
  });

  const darkColors = matchMedia('(prefers-color-scheme: dark)');
  const tellState = () =>
    tell({
      kind: 'state',
      focused: document.hasFocus(),
      visible: !document.hidden,
      dark: darkColors.matches,
      content: { width: innerWidth, height: innerHeight },
    });
  for (const event of ['load', 'focus', 'blur', 'resize']) addEventListener(event, tellState);
  // A moved window tells nothing by itself; the pointer has to come back from its title bar.
  document.addEventListener('pointerenter', tellState, true);
  document.addEventListener('visibilitychange', tellState);
  darkColors.addEventListener('change', tellState);
}`;
