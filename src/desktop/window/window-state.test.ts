import { expect, test } from 'vitest';
import { createMemoryShell } from '../shell/memory.js';
import { windowOptionsFromDesktopState, windowStateFromWindow } from './window-state.js';

const SCREENS = [{ x: 0, y: 0, width: 1920, height: 1080 }];
const SIZE = { width: 900, height: 700 };

test.each([
  ['on a screen', { x: 1800, y: 20 }, SCREENS, { x: 1800, y: 20 }],
  // Windows counts an unseen border of 7 pixels.
  ['at the edge of a screen beside it that is gone', { x: 1913, y: 20 }, SCREENS, {}],
  ['with its title bar on a screen above it that is gone', { x: 20, y: -600 }, SCREENS, {}],
  ['on one that is gone', { x: 2000, y: 20 }, SCREENS, {}],
  ['on unknown screens', { x: 2000, y: 20 }, [], { x: 2000, y: 20 }],
  ['nowhere', {}, SCREENS, {}],
])('a window that stood %s', (_name, place, screens, kept) => {
  const stored = { bounds: { ...place, ...SIZE }, isMaximized: false };
  expect(windowOptionsFromDesktopState(stored, screens)).toEqual({ ...kept, ...SIZE });
});

test('a first window has room for a document and its tree', () => {
  expect(windowOptionsFromDesktopState(undefined, SCREENS)).toEqual({ width: 1280, height: 860 });
});

test('what is kept of a large window is the place it returns to', () => {
  const shell = createMemoryShell({ folder: '/data' });
  shell.createWindow({ title: 'Corvane', background: '#fff', x: 5, y: 6, ...SIZE });
  const [window] = shell.createdWindows;
  window?.change({ bounds: { x: 0, y: 0, width: 1920, height: 1080 }, fullScreen: true });
  expect(window && windowStateFromWindow(window)).toEqual({
    bounds: { x: 5, y: 6, ...SIZE },
    isMaximized: false,
    isFullScreen: true,
  });
});
