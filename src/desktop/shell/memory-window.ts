import { createListeners } from './listeners.js';
import type { MemoryPage } from './memory-page.js';
import type { Note } from './memory.js';
import type {
  Box,
  ShellView,
  ShellWindow,
  WindowEvent,
  WindowOptions,
  WindowState,
} from './types.js';

export interface MemoryView extends ShellView {
  readonly page: MemoryPage;
  readonly bounds: Box;
}

export interface MemoryWindow extends ShellWindow {
  readonly page: MemoryPage;
  readonly options: WindowOptions;
  readonly title: string;
  readonly background: string;
  readonly progress: number | null;
  /** The lowest first. */
  readonly views: readonly ShellView[];
  /** Changes the window from outside, as its user does, and tells what happened. */
  change(state: Partial<WindowState>, event?: WindowEvent): void;
  /** The user closes the window; answers whether it went. */
  close(): boolean;
}

/** How a page is made that lives as long as its window or view. */
type CreatePage = (isDestroyed: () => boolean) => MemoryPage;

export function createMemoryView(note: Note, createPage: CreatePage): MemoryView {
  let isClosed = false;
  let bounds: Box = { x: 0, y: 0, width: 0, height: 0 };
  return {
    page: createPage(() => isClosed),
    get bounds() {
      return bounds;
    },
    setBounds: (box) => void (bounds = box),
    close: () => {
      note('view.close');
      isClosed = true;
    },
  };
}

export function createMemoryWindow(
  note: Note,
  createPage: CreatePage,
  options: WindowOptions,
): MemoryWindow {
  const { x = 40, y = 30, width, height } = options;
  const bounds: Box = { x, y, width, height };
  const events = createListeners<Record<WindowEvent, []>>();
  const views: ShellView[] = [];
  let isDestroyed = false;
  let mayClose = () => true;
  let look = { title: options.title, background: options.background };
  let progress: number | null = null;
  let state: WindowState = {
    bounds,
    normalBounds: bounds,
    content: { width, height },
    maximized: false,
    fullScreen: false,
    minimized: false,
    visible: !options.fixed,
    focused: !options.fixed,
  };

  const change = (next: Partial<WindowState>, event?: WindowEvent) => {
    state = { ...state, ...next };
    if (event) events.tell(event);
  };
  const leave = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    events.tell('closed');
  };

  return {
    options,
    views,
    page: createPage(() => isDestroyed),
    get title() {
      return look.title;
    },
    get background() {
      return look.background;
    },
    get progress() {
      return progress;
    },
    destroyed: () => isDestroyed,
    state: () => state,
    set: (changes) => {
      note('window.set', changes);
      const { title = look.title, background = look.background, ...rest } = changes;
      look = { title, background };
      const { progress: nextProgress = progress, ...nextState } = rest;
      progress = nextProgress;
      change(nextState);
    },
    show: () => {
      note('window.show');
      change({ visible: true }, 'show');
    },
    focus: () => {
      note('window.focus');
      change({ focused: true }, 'focus');
    },
    destroy: () => {
      note('window.destroy');
      leave();
    },
    addView: (view) => {
      note('window.addView');
      views.push(view);
    },
    removeView: (view) => {
      note('window.removeView');
      const place = views.indexOf(view);
      if (place >= 0) views.splice(place, 1);
    },
    on: events.on,
    onClose: (decide) => void (mayClose = decide),
    change,
    close: () => {
      if (mayClose()) leave();
      return isDestroyed;
    },
  };
}
