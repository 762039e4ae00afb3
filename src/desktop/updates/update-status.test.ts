import { expect, test, vi } from 'vitest';
import { normalizeDesktopConfig } from '../configuration/config.js';
import { createMemoryShell } from '../shell/memory.js';
import { beginState, state } from '../state.js';
import {
  showDesktopUpdateStatus,
  syncDesktopUpdateStatus,
  translateDesktopUpdateStatus,
} from './update-status.js';

test('a page without a place for updates gets a notice; automatic failures are tried again', async () => {
  const shell = createMemoryShell({ folder: '/data' });
  beginState(shell);
  state.mainWindow = shell.createWindow({ title: '', background: '', width: 1280, height: 860 });
  const retrySoon = vi.fn(() => true);
  const idle = async () => 'inactive' as const;
  state.updateCheckScheduler = {
    start: () => undefined,
    stop: () => undefined,
    onActivate: idle,
    onResume: idle,
    checkManually: async () => 'current',
    retrySoon,
  };
  let isTaken = false;
  shell.answers.run = () => isTaken;
  const scripts = () => shell.calls.map(([, script]) => String(script));

  await showDesktopUpdateStatus({ state: 'error', manual: true, message: '' });
  expect(retrySoon).not.toHaveBeenCalled();
  expect(scripts().at(-1)).toContain('"Could not check for updates.",7000');

  await showDesktopUpdateStatus({ state: 'error', message: 'Offline' });
  expect(retrySoon).toHaveBeenCalledOnce();
  expect(scripts().at(-1)).toContain('"Offline",7000');

  state.desktopRepositoryState = normalizeDesktopConfig({ preferences: { language: 'zh-CN' } });
  translateDesktopUpdateStatus();
  expect(state.desktopUpdateStatus).toEqual({ state: 'error', message: '无法检查更新。' });

  isTaken = true;
  await showDesktopUpdateStatus({ state: 'current', message: '' });
  expect(scripts().at(-1)).toContain('tessen-desktop-update-status');
  expect(scripts().at(-1)).not.toContain('repeated');
  await syncDesktopUpdateStatus();
  expect(scripts().at(-1)).toContain('"repeated":true');
});
