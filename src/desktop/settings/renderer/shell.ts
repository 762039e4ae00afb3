import type { SettingsBridge } from '../bridge.js';

declare global {
  interface Window {
    readonly corvaneSettings?: SettingsBridge;
  }
}

const noShell = () => Promise.reject(new Error('No app is around this page.'));

/** False when somebody opened the page in a browser. */
export const hasShell = window.corvaneSettings !== undefined;

export const shell: SettingsBridge = window.corvaneSettings ?? {
  getModel: noShell,
  updatePreferences: noShell,
  close: noShell,
  checkForUpdates: noShell,
  openExternal: noShell,
  onShow: () => () => undefined,
};
