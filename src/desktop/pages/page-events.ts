import { liveMainWindow } from '../state.js';
import { runInPage } from './run-in-page.js';

type RendererEvent =
  | 'tessen-desktop-shortcut'
  | 'tessen-desktop-update-status'
  | 'tessen-desktop-preferences'
  | 'tessen-desktop-repositories';

const DISPATCH_FUNCTION = `(name, detail) =>
  !dispatchEvent(new CustomEvent(name, { detail, cancelable: true }))`;

/** Tells the page in the main window of something; answers whether the page took care of it. */
export async function sendRendererEvent(event: RendererEvent, payload: object): Promise<boolean> {
  const window = liveMainWindow();
  if (!window) return false;
  return runInPage(window.page, DISPATCH_FUNCTION, [event, payload]).then(
    (isHandled) => isHandled === true,
    () => false,
  );
}
