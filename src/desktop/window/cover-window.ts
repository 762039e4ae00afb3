import type { ShellView, ShellWindow } from '../shell/types.js';

/** Gives a view all the room that the window's own page has. */
export function coverWindow(window: ShellWindow, view: ShellView): void {
  const { width, height } = window.state().content;
  const wholeSize = (size: number) => Math.max(0, Math.round(size));
  view.setBounds({ x: 0, y: 0, width: wholeSize(width), height: wholeSize(height) });
}
