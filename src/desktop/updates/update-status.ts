import type { Locale } from '../../../public/i18n.js';
import type { UpdateStatus } from '../../types/update-status.js';
import { sendRendererEvent } from '../pages/page-events.js';
import { runInPage } from '../pages/run-in-page.js';
import { liveMainWindow, state } from '../state.js';
import { desktopLanguage } from '../texts/current-text.js';
import { createDesktopTranslatorForLanguage } from '../texts/translators.js';

const TOAST_MS = 7000;

/** For pages that have no place of their own for it, and maybe none of the app's colours. */
const TOAST_FUNCTION = `(text, durationMs) => {
  const id = 'corvane-update-toast';
  const toast = document.getElementById(id) ?? document.createElement('div');
  if (!toast.isConnected) {
    Object.assign(toast, { id, role: 'status', ariaLive: 'polite' });
    toast.style.cssText = 'position: fixed; z-index: 2147483647; inset: 12px 0 auto; width: fit-content;' +
      'max-width: calc(100vw - 32px); margin: 0 auto; padding: 7px 14px; border-radius: 8px;' +
      'background: var(--text, CanvasText); color: var(--panel, Canvas);' +
      'box-shadow: var(--shadow-menu, none); font: 500 13px/1.5 var(--font-sans, system-ui);';
    document.body.append(toast);
  }
  toast.textContent = text;
  toast.style.display = 'block';
  clearTimeout(toast.hiding);
  toast.hiding = setTimeout(() => { toast.style.display = 'none'; }, durationMs);
}`;

/** Empty for a state of which nothing is to be said. */
function stateText(updateState: UpdateStatus['state'], language: Locale): string {
  const translate = createDesktopTranslatorForLanguage(language);
  return updateState === 'idle' ? '' : translate(`updates.${updateState}`);
}

export function desktopUpdateStatusMessage(
  { state: updateState, message }: UpdateStatus,
  language: Locale = desktopLanguage(),
): string {
  return message?.trim() || stateText(updateState, language);
}

/** Says the stored status again in a language that was just chosen. */
export function translateDesktopUpdateStatus(): void {
  const status = state.desktopUpdateStatus;
  const message = stateText(status.state, desktopLanguage());
  if (message) state.desktopUpdateStatus = { ...status, message };
}

function sendStatus(status: UpdateStatus): Promise<boolean> {
  return sendRendererEvent('tessen-desktop-update-status', status);
}

/** Tells a page that was just loaded how it stands. */
export function syncDesktopUpdateStatus(): Promise<boolean> {
  return sendStatus({ ...state.desktopUpdateStatus, repeated: true });
}

/** Every step of an update comes here. The workbench shows it; over other pages lies a short notice. */
export async function showDesktopUpdateStatus(status: UpdateStatus): Promise<void> {
  state.desktopUpdateStatus = { ...status };
  if (status.state === 'error' && !status.manual) state.updateCheckScheduler?.retrySoon();
  const isShown = await sendStatus(status);
  await state.settingsCenter?.refresh();
  const text = desktopUpdateStatusMessage(status);
  const window = liveMainWindow();
  if (isShown || !window || !text) return;
  await runInPage(window.page, TOAST_FUNCTION, [text, TOAST_MS]).catch(() => undefined);
}
