/** The name under which the settings page finds its bridge. */
export const SETTINGS_BRIDGE = 'corvaneSettings';

/** The first three carry requests of the page, the last one what the shell pushes to it. */
export const SETTINGS_CHANNELS = {
  model: 'settings-model',
  preferences: 'settings-preferences',
  action: 'settings-action',
  show: 'settings-show',
} as const;

/** All that the settings page can reach of the app. */
export interface SettingsBridge {
  readonly getModel: () => Promise<unknown>;
  readonly updatePreferences: (patch: unknown) => Promise<unknown>;
  readonly close: () => Promise<unknown>;
  readonly checkForUpdates: () => Promise<unknown>;
  readonly openExternal: (url: string) => Promise<unknown>;
  /** Answers a function that ends it. */
  readonly onShow: (listener: (update: unknown) => void) => () => void;
}

/** What the bridge is made from; it runs in the page, so each shell has its own. */
interface BridgeTransport {
  readonly request: (channel: string, payload?: unknown) => Promise<unknown>;
  readonly onPush: (channel: string, listener: (payload: unknown) => void) => () => void;
}

/** Uses nothing but its arguments, since a shell may hand it to the page as a text. */
export function createSettingsBridge(
  { request, onPush }: BridgeTransport,
  channels: typeof SETTINGS_CHANNELS,
): SettingsBridge {
  const act = (action: object) => request(channels.action, action);
  return Object.freeze({
    getModel: () => request(channels.model),
    updatePreferences: (patch: unknown) => request(channels.preferences, patch),
    close: () => act({ type: 'close' }),
    checkForUpdates: () => act({ type: 'check-for-updates' }),
    openExternal: (url: string) => act({ type: 'open-external', url }),
    onShow: (listener: (update: unknown) => void) =>
      typeof listener === 'function' ? onPush(channels.show, listener) : () => undefined,
  });
}
