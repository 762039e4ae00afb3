import { createListeners } from './listeners.js';
import type { MemoryAnswers, Note } from './memory.js';
import type { KeyInput, Page } from './types.js';

export interface MemoryPage extends Page {
  /** What the page's bridge was sent: channel and payload. */
  readonly pushed: readonly (readonly [channel: string, payload: unknown])[];
  /** Presses a key; answers whether it was taken before the page saw it. */
  press(key: string, input?: Partial<KeyInput>): boolean;
  /** The page moves on by itself; answers whether it may. */
  navigate(url: string): boolean;
  /** The page asks for a new window. */
  openWindow(url: string): void;
  /** The page asks through its bridge. */
  request(channel: string, payload?: unknown): Promise<unknown>;
}

interface PageSurroundings {
  readonly note: Note;
  readonly answers: MemoryAnswers;
  readonly isDestroyed: () => boolean;
  readonly request: (from: Page, channel: string, payload: unknown) => unknown;
}

export function createMemoryPage({
  note,
  answers,
  isDestroyed,
  request,
}: PageSurroundings): MemoryPage {
  let url = '';
  let mayGo = (_url: string) => true;
  let openWindow = (_url: string) => {};
  let takesKey = (_input: KeyInput) => false;
  const pushed: [string, unknown][] = [];
  const events = createListeners<{ loaded: [] }>();

  const page: MemoryPage = {
    pushed,
    url: () => url,
    destroyed: isDestroyed,
    focus: () => note('page.focus'),
    load: async (address) => {
      note('page.load', address);
      if (!(await answers.load(address, page)) || isDestroyed()) return false;
      url = address;
      events.tell('loaded');
      return true;
    },
    run: async (script) => {
      if (isDestroyed()) throw new Error('The page is gone.');
      note('page.run', script);
      return answers.run(script, page);
    },
    nextPaint: async () => note('page.nextPaint'),
    printPdf: async () => {
      note('page.printPdf');
      return answers.printPdf();
    },
    push: (channel, payload) => void pushed.push([channel, payload]),
    onLoaded: (listener) => events.on('loaded', listener),
    onNavigate: (decide) => void (mayGo = decide),
    onOpenWindow: (listener) => void (openWindow = listener),
    onKey: (taken) => void (takesKey = taken),

    press: (key, input) => {
      const modifiers = { meta: false, control: false, shift: false, alt: false };
      return takesKey({ type: 'keyDown', key, code: '', ...modifiers, ...input });
    },
    navigate: (address) => mayGo(address),
    openWindow: (address) => openWindow(address),
    request: async (channel, payload) => request(page, channel, payload),
  };
  return page;
}
