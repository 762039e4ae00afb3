// Runs in the settings page, ahead of its own script and apart from it.
import { contextBridge, ipcRenderer, type IpcRendererEvent } from 'electron';
import { createSettingsBridge, SETTINGS_BRIDGE, SETTINGS_CHANNELS } from '../../settings/bridge.js';

const bridge = createSettingsBridge(
  {
    request: (channel, payload) => ipcRenderer.invoke(channel, payload),
    onPush: (channel, listener) => {
      const hear = (_event: IpcRendererEvent, payload: unknown) => listener(payload);
      ipcRenderer.on(channel, hear);
      return () => void ipcRenderer.off(channel, hear);
    },
  },
  SETTINGS_CHANNELS,
);
contextBridge.exposeInMainWorld(SETTINGS_BRIDGE, bridge);
