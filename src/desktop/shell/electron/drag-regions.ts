import type { WebContents } from 'electron';

const NO_DRAG = '* { -webkit-app-region: no-drag !important; }';

/**
 * On macOS a page moves the window also where another one lies over it, and takes the clicks that are
 * meant for that one. So it gives up its regions as long as it is covered.
 */
export function yieldDragRegions(
  contents: WebContents,
  isCovered: () => boolean,
): { readonly update: () => void } {
  let style: Promise<string> | null = null;
  const update = () => {
    if (contents.isDestroyed() || isCovered() === (style !== null)) return;
    if (style) style.then((key) => contents.removeInsertedCSS(key)).catch(() => undefined);
    style = isCovered() ? contents.insertCSS(NO_DRAG) : null;
    style?.catch(() => undefined);
  };
  // Another page begins with regions of its own.
  contents.on('dom-ready', () => {
    style = null;
    update();
  });
  return { update };
}
